// The window starts with an empty chat, so the transcript's code is not part of the first script. The edit bar is
// mounted in every chat, which loads all of it right after the first picture.
import { lazyView } from '../base/lazy-view.tsx'

const views = () => import('./transcript-views.ts')

export const CodeFence = lazyView(async () => (await views()).CodeFence)
export const Conversation = lazyView(async () => (await views()).Conversation)
export const EditDiffPeek = lazyView(async () => (await views()).EditDiffPeek)
export const ReviewSlot = lazyView(async () => (await views()).ReviewSlot)
export const RightRailPanel = lazyView(async () => (await views()).RightRailPanel)
