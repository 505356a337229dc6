/** One Creator Store asset as a card in the chat. */
export interface AssetCard {
  assetId: number
  name: string
  creator: string
  verified: boolean
  priceText: string
  thumbnailUrl?: string
  /** The agent's reason for this candidate of a pick. */
  note?: string
  hasScripts: boolean
  recommended: boolean
  browserUrl: string
  assetType?: string
}

/** A decoded preview of a sound. */
export type AudioClip =
  | { ok: true; assetId: number; wavBase64: string; length: number; fullLength: number; sampleRate: number }
  | { ok: false; assetId: number; error: string }
