import type { Shell, ShellWindow } from '../../platform/shell.ts'
import type { NeedsInputNotice } from '../../shared/channels.ts'
import { safeSend } from '../channels.ts'

const DEDUP_MS = 8000

/** Notifies the user of a chat that waits for input. */
export function createAttention({ app, notifications, shortcuts, windows }: Shell) {
  const recentKeys = new Map<string, number>()
  const openWindow = () => windows.all().find((window) => !window.isDestroyed())

  function focusMainWindow(): ShellWindow | undefined {
    const window = openWindow()
    if (!window) return undefined
    if (window.isMinimized()) window.restore()
    if (!window.isVisible()) window.show()
    window.focus()
    if (app.platform === 'win32') {
      // Windows keeps applications in the background from taking the focus. One that was on top for a moment gets it.
      app.stealFocus()
      window.setAlwaysOnTop(true)
      window.show()
      window.focus()
      window.setAlwaysOnTop(false)
    }
    return window
  }

  function requestNeedsInputAttention(): void {
    if (app.dock) {
      app.dock.bounce()
      return
    }
    const window = openWindow()
    if (!window || app.platform !== 'win32') return
    window.flash(true)
    const stop = window.on('focus', () => {
      stop()
      window.flash(false)
    })
  }

  /** The page repeats its notices whenever it loses the focus. */
  function isRepeated({ chatId, body }: NeedsInputNotice, now = Date.now()): boolean {
    for (const [key, shownAt] of recentKeys) if (now - shownAt >= DEDUP_MS) recentKeys.delete(key)
    const key = `${chatId}:${body}`
    if (recentKeys.has(key)) return true
    recentKeys.set(key, now)
    return false
  }

  return {
    focusMainWindow,
    requestNeedsInputAttention,

    showNeedsInputNotification(notice: NeedsInputNotice): void {
      const canNotify = notifications.isSupported()
      if (canNotify && isRepeated(notice)) return
      requestNeedsInputAttention()
      if (!canNotify) return
      const { chatId, title, body } = notice
      notifications.show({ title, body, onClick: () => safeSend(focusMainWindow()?.page, 'shell:focusChat', chatId) })
    },

    /** Replaces the one system-wide shortcut; without an accelerator there is none. */
    setFocusNeedsInputShortcut(accelerator: string): { ok: boolean } {
      shortcuts.releaseAll()
      if (!accelerator) return { ok: true }
      try {
        const focusNeedsInputFromShortcut = () => safeSend(focusMainWindow()?.page, 'shell:focusNeedsInput')
        return { ok: shortcuts.register(accelerator, focusNeedsInputFromShortcut) }
      } catch {
        return { ok: false }
      }
    },
  }
}

export type Attention = ReturnType<typeof createAttention>
