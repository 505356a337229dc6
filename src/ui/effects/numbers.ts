export const TAU = 2 * Math.PI

export const lerp = (a: number, b: number, f: number): number => a + (b - a) * f

/** From 0 up to 1, also for negative numbers. */
export const frac = (x: number): number => x - Math.floor(x)

export const smoothE = (x: number): number => x * x * (3 - 2 * x)

export const roundTo = (value: number, decimals: number): number => Number(value.toFixed(decimals))

/** A list of `count` items, made from their indexes. */
export const times = <Item>(count: number, make: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => make(index))
