/*
 * Draws one of three cards for a row: an offered action, a result, or next steps, whose picks go
 * to the handler from the panel's context.
 */
import { useContext } from 'react'
import { SuggestNextStepsCard } from '../cards/next-steps-card.tsx'
import { OfferActionCard } from '../cards/offer-card.tsx'
import { ResultCard } from '../cards/result-card.tsx'
import type { LogEntry } from '../log-entry.ts'
import { TranscriptActionsContext } from '../panel-context.ts'

interface SuggestionCardProps {
  row: LogEntry
  disabled: boolean
}

/** What the agent shows or offers under its answer. */
export function SuggestionCard({ row, disabled }: SuggestionCardProps) {
  const { onPickNextStep } = useContext(TranscriptActionsContext)
  // The order matters: an offer wins over a result, and an empty list of result blocks still
  // counts as a result.
  if (row.offerAction) return <OfferActionCard action={row.offerAction} />
  if (row.resultBlocks) return <ResultCard title={row.resultTitle} blocks={row.resultBlocks} />
  return <SuggestNextStepsCard tasks={row.tasks} disabled={disabled} onPick={onPickNextStep} />
}
