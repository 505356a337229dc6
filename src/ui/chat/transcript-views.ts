// Everything that draws the rows and cards of a chat. Reach it through lazy-transcript.ts, never directly.
export { EditDiffPeek } from '../transcript/edits/edit-diff-peek.tsx'
export { CodeFence } from '../transcript/message/code-fence.tsx'
export { RightRailPanel } from '../transcript/rail/right-rail-panel.tsx'
export { Conversation } from './log/conversation.tsx'
export { ReviewSlot } from './review-slot.tsx'
