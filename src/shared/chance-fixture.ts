/** The same seed gives the same numbers. */
export function createChance(seed: number) {
  let state = seed
  const next = () => {
    // `| 0` wraps the sum to 32 bits, so the state stays an exact integer however many numbers are
    // drawn.
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // `>>> 0` makes the value unsigned, so the quotient stays below 1 and `among` never indexes
    // past its list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
  return {
    between: (least: number, most: number) => least + next() * (most - least),
    is: (likelihood: number) => next() < likelihood,
    among: <Item>(items: readonly Item[]): Item | undefined => items[Math.floor(next() * items.length)],
  }
}

export type Chance = ReturnType<typeof createChance>
