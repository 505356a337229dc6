export interface StandingRule {
  /** What the rule looks at. */
  dependencies(): readonly unknown[]
  /** Called when any of it has changed, with what was there before; nothing the first time. */
  run(before?: readonly unknown[]): void
}

/**
 * Keeps what follows from a chat's state. Changes that come together are looked at once, and the rules are asked in
 * their order: one that takes a turn up again, say, before one that sends the next message.
 */
export function createStandingRules(rules: readonly StandingRule[]) {
  const seen = new Map<StandingRule, readonly unknown[]>()
  let isDue = false

  function settle() {
    if (!isDue) return
    isDue = false
    for (const rule of rules) {
      const before = seen.get(rule)
      const now = rule.dependencies()
      if (before && now.every((value, i) => Object.is(value, before[i]))) continue
      seen.set(rule, now)
      rule.run(before)
    }
  }

  return {
    /** Something has changed. */
    check() {
      if (isDue) return
      isDue = true
      queueMicrotask(settle)
    },
    /** The chat was closed: nothing follows any more from what has changed. */
    close() {
      isDue = false
    },
  }
}
