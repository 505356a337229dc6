import type { UntoldChanges } from '../../shared/chats.ts'
import { oneLine } from '../../shared/text.ts'
import { foreignText } from './section.ts'

/** A turn that built a whole map may have made hundreds of calls. */
const MAX_CALLS = 60

/** What the model learns about changes of which its session does not know; empty when there are none. */
export function untoldChangesText(changes: readonly UntoldChanges[] = []): string {
  const list = (lead: string, kind: 'made' | 'unknown' | 'left') => {
    const calls = changes.flatMap((one) => one[kind] ?? [])
    const earlier = calls.length - MAX_CALLS
    const lines = [...(earlier > 0 ? [`… ${earlier} earlier calls`] : []), ...calls.slice(-MAX_CALLS)]
    return calls.length > 0 ? [`${lead}\n${lines.map((line) => `- ${oneLine(line)}`).join('\n')}`] : []
  }
  return foreignText(
    [
      ...list('Before you were interrupted, these calls took effect:', 'made'),
      ...list('These calls may have taken effect, so look before you repeat one:', 'unknown'),
      ...list('After an undo these are still in the place:', 'left'),
    ].join('\n'),
  )
}
