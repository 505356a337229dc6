/** Characters without a shape that turn the reading direction: with them code can look different from what runs. */
const DIRECTION_MARKS = /[\u202A-\u202E\u2066-\u2069]/g

export const spellOutDirectionMarks = (text: string): string =>
  text.replace(DIRECTION_MARKS, (mark) => `[U+${mark.charCodeAt(0).toString(16).toUpperCase()}]`)
