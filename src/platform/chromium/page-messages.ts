import type { MessageBox } from '../shell.ts'

/** What the script beside the page tells the main process. */
export type FromPage =
  | { kind: 'invoke'; callId: number; channel: string; args: unknown[] }
  | { kind: 'send'; channel: string; args: unknown[] }
  /** The page wants to go to another address or to open a window. */
  | { kind: 'navigate' | 'open'; url: string }
  | { kind: 'chosen'; boxId: number; button: number }
  /** Something about the window may have changed. */
  | { kind: 'look'; isFocused: boolean; isDark: boolean }

/** What the main process tells that script. */
export type ToPage =
  | { kind: 'answer'; callId: number; value?: unknown; error?: string }
  | { kind: 'push'; channel: string; payload: unknown[] }
  | { kind: 'box'; boxId: number; box: MessageBox }

/** An object as the page sees it: its texts, its parts, and `true` for each member that it may call. */
export interface Members {
  [name: string]: string | true | Members
}
