const MAX_IDS = 6

/** The ways in which people and models write an asset's id. */
const ID_PATTERNS = [
  /rbxassetid:\/\/(\d{5,19})/gi,
  /\/store\/asset\/(\d{5,19})/gi,
  /\basset(?:\s*id)?\s*[:#]?\s*`?(\d{6,19})\b/gi,
  /\bid\s*[:#]?\s*`?(\d{7,19})\b/gi,
  /`(\d{7,19})`/g,
]

/** The assets that a text names, each once, in the order in which they first appear. */
export function extractAssetIds(text: string): number[] {
  const found = ID_PATTERNS.flatMap((pattern) => [...text.matchAll(pattern)])
    .map((match) => ({ at: match.index, id: Number(match[1]) }))
    .filter(({ id }) => id > 0 && Number.isSafeInteger(id))
    .sort((a, b) => a.at - b.at)
  return [...new Set(found.map(({ id }) => id))].slice(0, MAX_IDS)
}
