/** Characters without a shape: those that turn the reading direction, vertical tabs and form feeds. */
const HIDDEN_MARKS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069\v\f]/g

/** Makes invisible characters visible that could let code look different from what runs. */
export const spellOutHiddenMarks = (text: string): string =>
  text
    .replace(HIDDEN_MARKS, (mark) => `[U+${mark.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}]`)
    // Luau and Python also end a line, and a comment in it, at a carriage return alone. A browser does not.
    .replace(/\r\n?/g, '\n')
