import { join } from 'node:path'
import { readRecordSync, replaceFileSync } from '../stores/small-files.ts'

/** Whether the agent keeps a memory; on, unless the user has switched it off. */
export function createMemorySwitch(dataFolder: string) {
  const path = join(dataFolder, 'memory-settings.json')
  const isOn = (): boolean => readRecordSync(path).enabled !== false
  return {
    isOn,
    /** Returns whether the memory is on now. */
    set(enabled: boolean): boolean {
      try {
        replaceFileSync(path, JSON.stringify({ enabled }))
      } catch (error) {
        console.error('[memory] could not save setting', error)
      }
      return isOn()
    },
  }
}
