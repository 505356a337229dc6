import { randomUUID } from 'node:crypto'
import { isFilledText } from '../../../shared/outside-data.ts'
import { readRecordSync, replaceFileSync } from '../../stores/small-files.ts'

/** The random id under which events are sent while nobody is signed in. */
export function loadOrCreateDeviceId(path: string): string {
  const stored = readRecordSync(path).deviceId
  if (isFilledText(stored)) return stored
  const deviceId = randomUUID()
  try {
    replaceFileSync(path, JSON.stringify({ version: 1, deviceId }))
  } catch (error) {
    console.warn('[telemetry] could not persist device id (will regenerate next launch):', error)
  }
  return deviceId
}
