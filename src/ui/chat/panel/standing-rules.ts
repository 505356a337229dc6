export interface StandingRule {
  /** What the rule looks at. */
  dependencies(): readonly unknown[]
  /**
   * Called the first time, and whenever a dependency has changed. `before` holds the former values, if there are any.
   */
  run(before?: readonly unknown[]): void
}

/**
 * Runs each rule whose dependencies have changed. Changes of the same moment are handled together, and the rules run in
 * their order, so that a turn is taken up again, for example, before the next message is sent.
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
