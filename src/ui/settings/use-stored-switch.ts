import { useAnswer } from '../base/use-answer.ts'

/**
 * A switch whose value the main process stores. A change shows at once; then the switch takes the value that was really
 * stored, or its former one when the call fails.
 */
export function useStoredSwitch(
  read: () => Promise<boolean> | undefined,
  write: (value: boolean) => Promise<boolean> | undefined,
) {
  const [value, setValue] = useAnswer(read)
  async function change(next: boolean) {
    setValue(next)
    try {
      setValue((await write(next)) ?? next)
    } catch (cause) {
      console.warn('[settings] switch not stored', cause)
      setValue(value)
    }
  }
  return [value, change] as const
}
