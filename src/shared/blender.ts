/**
 * The stages of an installation, told apart by `state`: progress can be read only while
 * downloading and the path only when ready, so a reader has to check `state` first.
 */
export type BlenderInstallState =
  | { state: 'unsupported'; reason: string }
  | { state: 'not-installed'; bytes: number; version: string; partialBytes?: number }
  | {
      state: 'downloading'
      received: number
      total: number
      version: string
      bytesPerSec: number
      etaSec: number | null
      resumed: boolean
      attempt: number
      retrying: boolean
    }
  | { state: 'installing'; version: string; step: 'installing' | 'verifying' }
  | { state: 'ready'; version: string; path: string }
  | { state: 'error'; message: string; bytes: number; version: string; partialBytes?: number }
