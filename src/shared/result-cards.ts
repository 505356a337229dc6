export type ShowResultBlock =
  | { type: 'table'; columns: string[]; rows: string[][] }
  | { type: 'swatches'; items: { label: string; color: string }[] }
  | { type: 'stats'; items: { label: string; value: string }[] }

/** The tables, colours and figures of a result card. */
export interface ShowResultValue {
  title?: string
  blocks: ShowResultBlock[]
}
