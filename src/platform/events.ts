/*
 * Keeps typed listeners in memory and calls them synchronously, in the order of their
 * subscription.
 */
import type { Unsubscribe } from './shell.ts'

/** Listeners by event name. The same function subscribed twice is two listeners. */
export function createEvents<Events extends { [Name in keyof Events]: unknown[] }>() {
  const listeners: { [Name in keyof Events]?: { tell(...news: Events[Name]): void }[] } = {}
  return {
    on<Name extends keyof Events>(name: Name, tell: (...news: Events[Name]) => void): Unsubscribe {
      const listener = { tell }
      // Builds a new array instead of pushing, so an `emit` under way still tells exactly the
      // listeners it began with.
      listeners[name] = [...(listeners[name] ?? []), listener]
      return () => {
        listeners[name] = listeners[name]?.filter((other) => other !== listener)
      }
    },
    emit<Name extends keyof Events>(name: Name, ...news: Events[Name]): void {
      for (const { tell } of listeners[name] ?? []) tell(...news)
    },
  }
}
