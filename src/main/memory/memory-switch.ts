import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../shared/outside-data.ts'
import { replaceFileSync } from '../stores/replace-file.ts'

/** Whether the agent keeps a memory; on, unless the user has switched it off. */
export function createMemorySwitch(dataFolder: string) {
  const path = join(dataFolder, 'memory-settings.json')
  const isOn = (): boolean => {
    try {
      const file: unknown = JSON.parse(readFileSync(path, 'utf8'))
      return !isRecord(file) || file.enabled !== false
    } catch {
      return true
    }
  }
  return {
    isOn,
    /** Answers what now holds. */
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
