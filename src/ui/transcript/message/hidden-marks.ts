/** Characters without a shape that turn the reading direction. */
const DIRECTION_MARKS = /[\u202A-\u202E\u2066-\u2069]/g

/** The text without marks that nobody sees, and with which code could look different from what runs. */
export const spellOutHiddenMarks = (text: string): string =>
  text
    .replace(DIRECTION_MARKS, (mark) => `[U+${mark.charCodeAt(0).toString(16).toUpperCase()}]`)
    // Luau and Python also end a line, and a comment in it, at a carriage return alone. A browser does not.
    .replace(/\r\n?/g, '\n')
