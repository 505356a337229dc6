/** An id for something made on this page: the time, and letters that tell it from others of the same moment. */
export function newId(letters = 6): string {
  const random = Array.from({ length: letters }, () => Math.floor(Math.random() * 36).toString(36))
  return `${Date.now()}-${random.join('')}`
}
