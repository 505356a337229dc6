import type { Members } from '../page-messages.ts'

interface Reply {
  id: number
  value?: unknown
  error?: string
}

/**
 * Runs in the page's own world, before any of its code. The objects it leaves there only pass calls on to the real
 * ones, which live in a world of their own beside the page, and reach nothing but their members.
 */
export function placeObjects(members: Members) {
  if (window.top !== window) return
  const calls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<number, (news: unknown) => void>()
  let lastId = 0

  const tell = (event: string, detail: unknown) => window.dispatchEvent(new CustomEvent(event, { detail }))

  const passOn =
    (path: string[]) =>
    (...args: unknown[]) => {
      const id = ++lastId
      const [listener] = args
      if (typeof listener === 'function') {
        listeners.set(id, listener as (news: unknown) => void)
        tell('orvane:listen', { id, path })
        return () => {
          if (listeners.delete(id)) tell('orvane:leave', { id })
        }
      }
      return new Promise((resolve, reject) => {
        calls.set(id, { resolve, reject })
        tell('orvane:call', { id, path, args })
      })
    }

  const objectOf = (members: Members, path: string[] = []): object =>
    Object.freeze(
      Object.fromEntries(
        Object.entries(members).map(([name, member]) => {
          if (member === true) return [name, passOn([...path, name])]
          return [name, typeof member === 'string' ? member : objectOf(member, [...path, name])]
        }),
      ),
    )

  window.addEventListener('orvane:answer', (event) => {
    const { id, value, error } = (event as CustomEvent<Reply>).detail
    if (error === undefined) calls.get(id)?.resolve(value)
    else calls.get(id)?.reject(new Error(error))
    calls.delete(id)
  })
  window.addEventListener('orvane:news', (event) => {
    const { id, value } = (event as CustomEvent<Reply>).detail
    listeners.get(id)?.(value)
  })
  for (const [name, value] of Object.entries(objectOf(members))) {
    Object.defineProperty(window, name, { value, enumerable: true })
  }
}
