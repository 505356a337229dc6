/**
 * What the application asks of the desktop. `electron/` and `chromium/` carry it out for real, `memory/` for
 * unit tests. For what a desktop cannot do it returns nothing, false or an empty list, never an error.
 */
export interface Shell {
  readonly app: ShellApp
  readonly windows: ShellWindows
  readonly channels: ShellChannels
  readonly displays: ShellDisplays
  readonly notifications: ShellNotifications
  readonly shortcuts: ShellShortcuts
  readonly theme: ShellTheme
  readonly secrets: ShellSecrets
  readonly power: ShellPower
  readonly network: ShellNetwork
  /** Opens an address in the system's browser. */
  openExternal(url: string): Promise<void>
  /** Returns the index of the chosen button; closing the box chooses `cancelId`. */
  messageBox(box: MessageBox, window?: ShellWindow): Promise<number>
  /** Loads the updater that installs releases from this feed. Only an installed application has one. */
  readonly loadUpdater?: (feedUrl: string) => Promise<ShellUpdater>
}

export type Unsubscribe = () => void

export interface Size {
  width: number
  height: number
}

export interface Bounds extends Size {
  x: number
  y: number
}

/** A step of the application's end that can still be held back. */
export interface QuitStep {
  hold(): void
}

export interface GoneProcess {
  /** "clean-exit" when it ended as asked. */
  reason: string
  exitCode: number
}

export interface ShellAppEvents {
  /** An address of the application's own scheme, delivered by the system. Subscribe before asking for the lock. */
  'open-url': [url: string]
  /** Another launch handed over its command line and ended. */
  'second-instance': [commandLine: string[]]
  /** The user clicked the dock icon or opened the running application again. */
  activate: []
  /** One of the application's windows gained the focus. */
  'window-focus': []
  'window-all-closed': []
  'before-quit': [step: QuitStep]
  'will-quit': [step: QuitStep]
  /** Every page the application creates, before it loads anything. */
  'page-created': [page: WebPage]
  'page-gone': [page: WebPage, gone: GoneProcess]
  'child-gone': [gone: GoneProcess & { type: string }]
  /** The system is about to shut down or to log the user off (Windows). Another program may still prevent it. */
  'session-ending': []
  /** The updater ends the application in order to install. */
  'quit-for-update': []
}

export interface ShellApp {
  /** "darwin", "win32" and so on, as Node names it. */
  readonly platform: string
  /** False only while the application is developed: the page then comes from `pageServer`. */
  readonly isPackaged: boolean
  /** Where the window page is served while it is developed. */
  readonly pageServer?: string
  readonly version: string
  /** Where the application's own files lie; read only. */
  readonly appPath: string
  /** Where the files lie that are shipped beside the application. */
  readonly resourcesPath: string
  readonly execPath: string
  readonly commandLine: readonly string[]
  folder(name: 'userData' | 'appData' | 'temp' | 'downloads'): string
  /** The user's data folder where it cannot be written: "userData" is then a temporary one, lost with the quit. */
  readonly unwritableFolder?: string
  /** False when another launch runs already; the command line then travels to it. */
  requestSingleInstanceLock(): boolean
  whenReady(): Promise<void>
  /** Asks the application to end: "before-quit", windows closed, "will-quit", end. */
  quit(): void
  exit(code: number): void
  /** For a launch that finds this application ending: a new one starts afterwards, with that launch's arguments. */
  relaunch(commandLine: readonly string[]): void
  on<Event extends keyof ShellAppEvents>(event: Event, tell: (...news: ShellAppEvents[Event]) => void): Unsubscribe
  /** Groups the system's notifications under the application (Windows). */
  setNotificationId(id: string): void
  /** Has the system open links of this scheme with this application. */
  registerProtocolClient(scheme: string): boolean
  /** Takes the focus from other applications, where the system lets it. */
  stealFocus(): void
  /** macOS only, and not in the browser shell. */
  readonly dock?: { hide(): void; show(): void; setIcon(path: string): void; bounce(): void }
  /** One of the user's system-wide settings (macOS). */
  userDefault(name: string): string | undefined
  /** Decides about the web permissions that any page asks for. */
  setPermissionRule(isAllowed: (permission: string) => boolean): void
}

export interface WebPage {
  readonly id: number
  isDestroyed(): boolean
  /** The address it shows, in the form in which `mayNavigate` gets it when the page reloads itself. */
  url(): string
  /** Throws when the page or its main frame is gone. */
  send(channel: string, ...payload: unknown[]): void
  /** Pages never open windows, and leave their entry only where `mayNavigate` says so. */
  guard(rules: { onWindowOpen(url: string): void; mayNavigate(url: string): boolean }): void
  on<Event extends keyof WebPageEvents>(event: Event, tell: (...news: WebPageEvents[Event]) => void): Unsubscribe
}

export interface WebPageEvents {
  gone: [gone: GoneProcess]
  /** Another document took the place of the one before, also after a reload. */
  replaced: []
  'console-message': [message: string]
}

export interface WindowOptions extends Size {
  /** Left out, the window is centred. */
  x?: number
  y?: number
  minimumSize: Size
  resizable: boolean
  title: string
  icon?: string
  backgroundColor: string
  /** Where the system's buttons sit over the page on macOS. */
  macButtons: { x: number; y: number }
  /** How the system draws its buttons over the page elsewhere. */
  overlay: TitleBarOverlay
  /** Handed to the bridge script, which sees nothing else of the main process. */
  pageArguments: string[]
}

export interface TitleBarOverlay {
  color: string
  symbolColor: string
  height: number
}

export interface ShellWindowEvents {
  'ready-to-show': []
  move: []
  resize: []
  maximize: []
  unmaximize: []
  'enter-full-screen': []
  'leave-full-screen': []
  close: []
  closed: []
  focus: []
  unresponsive: []
  responsive: []
}

/** Created hidden, without the system's title bar, its page isolated and never throttled in the background. */
export interface ShellWindow {
  readonly page: WebPage
  /** The system draws a title bar of its own above `bounds`. */
  readonly hasOuterTitleBar?: boolean
  isDestroyed(): boolean
  show(): void
  focus(): void
  restore(): void
  minimize(): void
  maximize(): void
  unmaximize(): void
  close(): void
  isVisible(): boolean
  isFocused(): boolean
  isMinimized(): boolean
  isMaximized(): boolean
  isFullScreen(): boolean
  setFullScreen(on: boolean): void
  bounds(): Bounds
  setBounds(bounds: Bounds): void
  /** The bounds it has when neither maximised nor full screen. */
  normalBounds(): Bounds
  setMinimumSize(size: Size): void
  setResizable(on: boolean): void
  setAlwaysOnTop(on: boolean): void
  setBackgroundColor(color: string): void
  setOverlay(overlay: TitleBarOverlay): void
  /** The taskbar frame (Windows). */
  flash(on: boolean): void
  loadUrl(url: string): Promise<void>
  /** Loads the window page from a file; every file so loaded shares one origin, and with it the page's storage. */
  loadFile(path: string): Promise<void>
  on<Event extends keyof ShellWindowEvents>(
    event: Event,
    tell: (...news: ShellWindowEvents[Event]) => void,
  ): Unsubscribe
}

export interface ShellWindows {
  create(options: WindowOptions): ShellWindow
  all(): ShellWindow[]
  of(page: WebPage): ShellWindow | undefined
}

export interface ShellChannels {
  /** A handler's failure reaches the page as "Error invoking remote method '<channel>': Error: <message>". */
  handle(channel: string, answer: (from: WebPage, ...args: unknown[]) => unknown): void
  onMessage(channel: string, take: (from: WebPage, ...args: unknown[]) => void): void
}

export interface ShellDisplays {
  workAreas(): Bounds[]
  /** The work area of the display on which most of these bounds lie. */
  workAreaFor(bounds: Bounds): Bounds
}

export interface ShellNotifications {
  isSupported(): boolean
  show(notice: { title: string; body: string; onClick(): void }): void
}

export interface ShellShortcuts {
  /** May throw on an accelerator it cannot read. */
  register(accelerator: string, run: () => void): boolean
  releaseAll(): void
}

export interface ShellTheme {
  isDark(): boolean
  onChange(tell: () => void): Unsubscribe
}

/** Encryption by the system's keyring. Where there is none it is unavailable: never a built-in password. */
export interface ShellSecrets {
  /**
   * Asks the keyring, which the user may first have to unlock. The operations below answer at once, so they need its
   * answer. Never rejects.
   */
  unlock(): Promise<void>
  isAvailable(): boolean
  encrypt(text: string): Buffer
  decrypt(secret: Buffer): string
}

export interface ShellPower {
  onShutdown(tell: () => void): Unsubscribe
  onResume(tell: () => void): Unsubscribe
}

export interface ShellNetwork {
  isOnline(): boolean
  /** Uses the system's proxy settings and certificates, which Node's own `fetch` ignores. */
  readonly fetch?: typeof fetch
}

export interface ShellUpdaterEvents {
  checking: []
  'not-available': []
  /** The download starts by itself. */
  available: [version: string]
  progress: [percent: number]
  /** The release is installed when the application quits. */
  downloaded: [version: string]
  cancelled: []
  error: [message: string]
}

export interface ShellUpdater {
  /** Settles when the feed has been read. A download goes on after that. */
  check(): Promise<void>
  on<Event extends keyof ShellUpdaterEvents>(
    event: Event,
    tell: (...news: ShellUpdaterEvents[Event]) => void,
  ): Unsubscribe
}

export interface MessageBox {
  message: string
  detail: string
  buttons: string[]
  defaultId: number
  cancelId: number
}
