import type { StackInfo } from '../../shared/stack.ts'
import { stackBridge } from './bridges.ts'
import { useAnswer } from './use-answer.ts'

export type BuildInfo = Pick<StackInfo, 'isPackaged'> & Partial<Pick<StackInfo, 'mode' | 'appVersion'>>

/**
 * A page without the application around it counts as a development build. If the application fails to answer, it counts
 * as packaged.
 */
const getBuildInfo = async (): Promise<BuildInfo> =>
  stackBridge()
    ?.getInfo()
    .catch(() => ({ isPackaged: true })) ?? { isPackaged: false }

/** Undefined until the application has answered. */
export const useStackInfo = (): BuildInfo | undefined => useAnswer(getBuildInfo)[0]
