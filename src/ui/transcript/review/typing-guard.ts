/** For this long after a key in the composer, no shortcut answers a card: the key was meant for the text. */
const TYPING_GUARD_MS = 1500

let lastKeystrokeAt = Number.NEGATIVE_INFINITY

export function noteComposerKeystroke(now = Date.now()): void {
  lastKeystrokeAt = now
}

export const composerTypingGuardActive = (now = Date.now()): boolean => now - lastKeystrokeAt < TYPING_GUARD_MS
