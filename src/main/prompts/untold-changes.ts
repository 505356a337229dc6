import type { UntoldChanges } from '../../shared/chats.ts'
import { foreignText } from './section.ts'

const list = (lead: string, calls: readonly string[]) =>
  calls.length > 0 ? [`${lead}\n${calls.map((call) => `- ${call}`).join('\n')}`] : []

/** What the model learns about its changes whose results its session lacks; empty when there are none. */
export const untoldChangesText = ({ made = [], unknown = [] }: Partial<UntoldChanges> = {}): string =>
  foreignText(
    [
      ...list('Before you were interrupted, these calls took effect:', made),
      ...list('These calls may have taken effect, so look before you repeat one:', unknown),
    ].join('\n'),
  )
