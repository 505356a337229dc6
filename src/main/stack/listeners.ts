import type { Unsubscribe } from '../../platform/shell.ts'

/** Listeners of one kind of news. One that throws is logged under `failureLine`, and the others are still called. */
export function createListeners<News extends unknown[]>(failureLine: string) {
  const listeners = new Set<{ call(...news: News): void }>()
  return {
    add(call: (...news: News) => void): Unsubscribe {
      const listener = { call }
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    notify(...news: News): void {
      for (const { call } of [...listeners]) {
        try {
          call(...news)
        } catch (error) {
          console.error(failureLine, error)
        }
      }
    },
    clear: () => listeners.clear(),
  }
}
