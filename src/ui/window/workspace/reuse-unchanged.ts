import { isRecord } from '../../../shared/outside-data.ts'

/**
 * The next state of some plain data. Whatever in it did not change is the very same as before, so that views can tell
 * by identity what to draw again.
 */
export function reuseUnchanged<Data>(before: unknown, next: Data): Data {
  if (Object.is(before, next)) return next
  if (Array.isArray(next) && Array.isArray(before)) {
    const shared = next.map((item, index) => reuseUnchanged(before[index], item))
    return (
      shared.length === before.length && shared.every((item, index) => item === before[index]) ? before : shared
    ) as Data
  }
  if (isRecord(next) && isRecord(before)) {
    const shared = Object.fromEntries(
      Object.entries(next).map(([name, value]) => [name, reuseUnchanged(before[name], value)]),
    )
    const names = Object.keys(shared)
    const isSame = names.length === Object.keys(before).length && names.every((name) => shared[name] === before[name])
    return (isSame ? before : shared) as Data
  }
  return next
}
