const isHighHalf = (unit: number) => unit >= 0xd800 && unit <= 0xdbff
const isLowHalf = (unit: number) => unit >= 0xdc00 && unit <= 0xdfff

/** The first `length` UTF-16 units. An emoji that the cut would halve is left out: a lone half breaks JSON readers. */
export function cutHead(text: string, length: number): string {
  if (text.length <= length) return text
  return text.slice(0, length > 0 && isHighHalf(text.charCodeAt(length - 1)) ? length - 1 : length)
}

/** The last `length` UTF-16 units, without the second half of a halved emoji. */
export function cutTail(text: string, length: number): string {
  if (text.length <= length) return text
  const start = text.length - length
  return text.slice(length > 0 && isLowHalf(text.charCodeAt(start)) ? start + 1 : start)
}

/** The first `length` units, and an ellipsis when there were more. */
export const shorten = (text: string, length: number): string =>
  text.length > length ? `${cutHead(text, length)}…` : text

/** The text with every run of white space as one blank. */
export const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim()

/** Such as "1 step" or "3 steps". */
export const countOf = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? '' : 's'}`
