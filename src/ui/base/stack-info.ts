import type { StackInfo } from '../../shared/stack.ts'
import { stackBridge } from './bridges.ts'
import { useAnswer } from './use-answer.ts'

export type BuildInfo = Pick<StackInfo, 'isPackaged'> & Partial<Pick<StackInfo, 'mode' | 'appVersion'>>

/** The page alone counts as a development build; an application that fails to answer, as a packaged one. */
const getBuildInfo = async (): Promise<BuildInfo> =>
  stackBridge()
    ?.getInfo()
    .catch(() => ({ isPackaged: true })) ?? { isPackaged: false }

/** Undefined until the application has answered. */
export const useStackInfo = (): BuildInfo | undefined => useAnswer(getBuildInfo)[0]
