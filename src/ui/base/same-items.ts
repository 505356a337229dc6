/** Whether two lists hold the very same things in the same order, so that nothing has to be drawn again. */
export const sameItems = (one: readonly unknown[], other: readonly unknown[]): boolean =>
  one.length === other.length && one.every((item, i) => item === other[i])
