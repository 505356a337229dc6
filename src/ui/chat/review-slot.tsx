import type { RunModeState } from '../base/run-mode.ts'
import { useFields, useStore } from '../base/store.ts'
import { AssetPickCard } from '../transcript/review/asset-pick-card.tsx'
import { ActionReview, DiffReview, ExecuteReview } from '../transcript/review/change-reviews.tsx'
import { PlanModeSwitchCard } from '../transcript/review/plan-mode-switch-card.tsx'
import { QuestionsReview } from '../transcript/review/questions-review.tsx'
import type { ChatController } from './panel/controller.ts'
import { hasWords } from './panel/draft.ts'
import { selectedAssetOf, takesAnswer } from './panel/reviews.ts'

/** The card of the call that waits for the user. A plan waits in the conversation instead. */
export function ReviewSlot({ panel }: { panel: ChatController }) {
  const { review: parked, answers, panelActive } = useFields(panel, 'review', 'answers', 'panelActive')
  const isLocked = !useStore(panel, takesAnswer)
  const selectedAsset = useStore(panel, selectedAssetOf)
  const answering = useAnswering(panel)
  if (!parked) return null
  const { review } = parked
  switch (review.kind) {
    case 'edit':
      return <DiffReview review={review} disabled={isLocked} {...answering} />
    case 'execute':
      return <ExecuteReview review={review} disabled={isLocked} {...answering} />
    case 'action':
      return <ActionReview review={review} disabled={isLocked} {...answering} />
    case 'questions':
      return (
        <QuestionsReview
          key={parked.toolUseID}
          review={review}
          disabled={isLocked}
          panelActive={panelActive}
          answers={answers}
          onAnswer={panel.changeAnswers}
          onContinue={() => void panel.approve()}
          onSkip={() => void panel.reject()}
        />
      )
    case 'plan-mode':
      return (
        <PlanModeSwitchCard
          key={parked.toolUseID}
          review={review}
          disabled={isLocked}
          onSwitch={() => void panel.approve()}
          onStay={() => void panel.reject()}
        />
      )
    case 'asset-pick':
      return (
        <AssetPickCard
          key={parked.toolUseID}
          review={review}
          disabled={isLocked}
          selected={selectedAsset}
          onSelect={panel.selectAsset}
          onPick={() => void panel.approve()}
          onSkip={() => void panel.reject()}
          onHold={panel.holdAssetPick}
        />
      )
    case 'plan':
      return null
  }
}

/** What is written in the composer goes along with a rejection. */
function useAnswering(panel: ChatController) {
  const hasRevisionNote = useStore(panel, hasWords)
  const { chatPermissions: kinds, allowAll } = useFields(panel, 'chatPermissions', 'allowAll')
  return {
    hasRevisionNote,
    permissionState: { kinds, allowAll },
    onPermissionChange: (next: RunModeState) => void panel.applyPermissionState(next),
    onApprove: () => void panel.approve(),
    onReject: () => void panel.reject(),
  }
}
