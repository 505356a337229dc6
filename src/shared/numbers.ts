/** As in CSS, `min` wins when the bounds cross. */
export const clamp = (value: number, min = 0, max = 1): number => Math.max(min, Math.min(max, value))
