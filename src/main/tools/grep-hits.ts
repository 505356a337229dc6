/** One hit of Studio's search in all scripts. */
export interface GrepHit {
  path: string
  /** As Studio counts: without the blank lines. */
  line: number
  text: string
}

const HIT = /^(Path: *(.+?) *\| *Line: *)(\d+)( *\| ?)(.*)$/s

const hitOf = (line: string): GrepHit[] => {
  const [, , path = '', number, , text = ''] = line.match(HIT) ?? []
  return number ? [{ path, line: Number(number), text }] : []
}

export const parseGrepHits = (reply: string): GrepHit[] => reply.split('\n').flatMap(hitOf)
