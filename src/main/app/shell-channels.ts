import type { Shell } from '../../platform/shell.ts'
import { trimmedText } from '../../shared/outside-data.ts'
import type { Handlers } from '../channels.ts'
import type { FirstUse } from '../stack/first-use.ts'
import { getStack } from '../stack/stack.ts'
import type { Attention } from './attention.ts'
import { saveDownload } from './downloads.ts'
import { type MainWindow, titleBarFor } from './main-window.ts'
import { growToWorkingArea, isOnboardingWindowSize, shrinkToOnboarding } from './window-size.ts'

export interface ShellChannelsOptions {
  shell: Shell
  mainWindow: MainWindow
  firstUse: FirstUse
  attention: Attention
}

/** What the page asks of the desktop. */
export const shellChannels = ({ shell, mainWindow, firstUse, attention }: ShellChannelsOptions): Handlers<'shell'> => ({
  'shell:setTitleBarTheme': ([theme, color]) => {
    const window = mainWindow.current()
    if (!window || shell.app.platform === 'darwin') return
    const base = titleBarFor(theme === 'light' ? 'light' : 'dark')
    const overlay = { ...base, color: /^#[\da-f]{6}$/i.test(color ?? '') ? String(color) : base.color }
    window.setOverlay(overlay)
    window.setBackgroundColor(overlay.color)
  },

  'shell:isFullScreen': (_, from) => shell.windows.of(from)?.isFullScreen() ?? false,

  'shell:titleBarDoubleClick': (_, from) => {
    const window = shell.windows.of(from)
    if (!window) return
    const action = shell.app.userDefault('AppleActionOnDoubleClick')
    if (action === 'None') return
    if (action === 'Minimize') return window.minimize()
    if (window.isFullScreen()) return
    if (window.isMaximized()) window.unmaximize()
    else window.maximize()
  },

  'shell:completeOnboarding': () => {
    const isFirstTime = !firstUse.isOnboardingComplete()
    firstUse.markOnboardingComplete()
    if (isFirstTime) getStack()?.reportOnboarding({ action: 'completed' })
    const window = mainWindow.current()
    if (window) growToWorkingArea(shell, window)
  },

  'shell:ensureWorkingSize': () => {
    const window = mainWindow.current()
    if (!window) return
    if (!firstUse.isOnboardingComplete()) firstUse.markOnboardingComplete()
    if (isOnboardingWindowSize(window)) growToWorkingArea(shell, window)
  },

  'shell:resetOnboarding': () => {
    firstUse.clearOnboardingComplete()
    const window = mainWindow.current()
    if (window) shrinkToOnboarding(window)
  },

  'shell:saveDownload': ({ name, contents }) => saveDownload(shell.app.folder('downloads'), name, contents),
  'shell:notifyNeedsInput': (notice) => attention.showNeedsInputNotification(notice),
  'shell:attentionNeedsInput': () => attention.requestNeedsInputAttention(),
  'shell:setFocusNeedsInputShortcut': (ask) => attention.setFocusNeedsInputShortcut(trimmedText(ask?.accelerator)),
})
