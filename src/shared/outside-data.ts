/** An object that is no list: the shape in which tools, files and services send their fields. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The fields of a record; none when the value is something else. */
export const fieldsOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

export const entriesOf = (value: unknown): [string, unknown][] => Object.entries(fieldsOf(value))

export const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** The text as it is; empty when the value is no text. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

export const trimmedText = (value: unknown): string => textOf(value).trim()

export const isPositiveInteger = (value: unknown): value is number => Number.isInteger(value) && Number(value) > 0
