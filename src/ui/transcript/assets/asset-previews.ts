import { useContext, useEffect, useState } from 'react'
import type { AssetCard } from '../../../shared/assets.ts'
import { agentFn, tesselyn } from '../../base/bridges.ts'
import { NearContext } from '../panel-context.ts'

/** Kept for the life of the page, so that a chat that is drawn again asks for nothing twice. */
const answers = new Map<string, AssetCard[]>()
const asked = new Map<string, Promise<void>>()

function ask(text: string): Promise<void> {
  const previewAssets = agentFn(tesselyn(), 'previewAssets')
  if (!previewAssets) return Promise.resolve()
  const under = asked.get(text)
  if (under) return under
  const asking = previewAssets(text)
    // Without cards Roblox may only have refused: the text is asked about again when it comes near once more.
    .then(({ assets }) => void (assets.length > 0 && answers.set(text, assets)))
    .catch((cause: unknown) => console.warn('[assets] no previews', { cause }))
    .finally(() => asked.delete(text))
  asked.set(text, asking)
  return asking
}

const NONE: AssetCard[] = []

/** The cards of the Creator Store assets that a text names; none until they are known, and none for an empty text. */
export function useAssetPreviews(text: string): AssetCard[] {
  const [, redraw] = useState(0)
  const isNear = useContext(NearContext)
  useEffect(() => {
    if (!isNear || !text || answers.has(text)) return
    let shown = true
    void ask(text).then(() => shown && redraw((count) => count + 1))
    return () => {
      shown = false
    }
  }, [text, isNear])
  return answers.get(text) ?? NONE
}
