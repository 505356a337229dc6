import { type ZodRawShape, z } from 'zod'
import { isRecord } from '../../shared/outside-data.ts'

const isEmpty = (value: unknown): boolean =>
  value === 0 || value === '' || (typeof value === 'object' && value !== null && Object.keys(value).length === 0)

/** Many models fill in what they mean to leave out: with null, an empty list, or an empty value that the field refuses. */
const isPlaceholder = (given: unknown, field: z.ZodType): boolean =>
  given === null || (isEmpty(given) && (Array.isArray(given) || !field.safeParse(given).success))

/** The value without the placeholders in its optional fields, at any depth. */
function withoutPlaceholders(schema: z.ZodType, given: unknown): unknown {
  if (schema instanceof z.ZodOptional || schema instanceof z.ZodDefault) {
    return isPlaceholder(given, schema) ? undefined : withoutPlaceholders(schema.unwrap() as z.ZodType, given)
  }
  if (schema instanceof z.ZodArray && Array.isArray(given)) {
    return given.map((item) => withoutPlaceholders(schema.element as z.ZodType, item))
  }
  if (!(schema instanceof z.ZodObject) || !isRecord(given)) return given
  const fields = Object.entries(given).map(([name, value]) => {
    const field: z.ZodType | undefined = schema.shape[name]
    return [name, field ? withoutPlaceholders(field, value) : value] as const
  })
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

/** The same fields, which read their input without placeholders. The model is shown the same schema. */
export const ignoringPlaceholders = (fields: ZodRawShape): ZodRawShape =>
  Object.fromEntries(
    Object.entries(fields as Record<string, z.ZodType>).map(([name, field]) => {
      const isOptional = field instanceof z.ZodOptional
      // Within a list an empty text can have a meaning: it deletes.
      const isBlank = (given: unknown) => isOptional && given === ''
      const read = z.preprocess((given) => (isBlank(given) ? undefined : withoutPlaceholders(field, given)), field)
      if (field instanceof z.ZodDefault) return [name, read.default(field.def.defaultValue)]
      return [name, isOptional ? read.optional() : read]
    }),
  )
