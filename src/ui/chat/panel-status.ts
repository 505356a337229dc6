/** What a chat's panel reports to the window, always as a whole. */
export interface PanelStatus {
  /** A run works, and is not waiting for an answer to its plan. */
  busy: boolean
  /** Something is still to come although nothing may run right now: a send under way, a queued message. */
  hasMoreToSend: boolean
  /** A message waits that would lose something if this panel were closed, such as its pictures. */
  holdsMessages: boolean
  /** The agent waits for the user. */
  needsInput: boolean
  /** What it waits for, such as "Approve script edit". */
  label?: string
  /** All messages of the chat were undone, and no run works. */
  isEmptied: boolean
}
