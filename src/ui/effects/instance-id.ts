import { useId } from 'react'

/** Unique in the page, and safe in the name of a custom property and in `url(#…)`, which React's own ids need not be. */
export const useInstanceId = (): string => useId().replace(/[^\w-]/g, '-')
