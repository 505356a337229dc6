/*
 * Turns an installation state into a title, a detail line and, where it applies, progress. The
 * switch picks the wording and the small helpers round sizes, times and percentages for it.
 * Nothing is kept between calls, so equal states give equal texts.
 */
import type { BlenderInstallState } from '../../../shared/blender.ts'

export interface BlenderInstallCopy {
  title: string
  detail: string
  /** Percent, or indeterminate while nobody can tell. */
  progress?: number | 'indeterminate'
}

/**
 * At least 1 MB, so that a slow download of 300,000 bytes a second reads "1 MB/s" and not "0
 * MB/s".
 */
export const formatBytes = (bytes: number): string =>
  bytes >= 1e9 ? `${(bytes / 1e9).toFixed(1)} GB` : `${Math.max(1, Math.round(bytes / 1e6))} MB`

/**
 * Steps of five seconds keep the text steadier while the estimate runs down: 62 and 58 both give
 * 60.
 */
export function formatEta(seconds: number): string {
  if (seconds < 5) return 'a few seconds left'
  return seconds < 90 ? `about ${Math.round(seconds / 5) * 5} s left` : `about ${Math.round(seconds / 60)} min left`
}

/**
 * An unknown whole of 0 gives 0 instead of a division by zero.
 */
const percentOf = (part: number, whole: number) => (whole > 0 ? Math.min(100, Math.round((part * 100) / whole)) : 0)

/** The text about an installation under way or failed, if there is one. */
export function describeBlenderInstall(install: BlenderInstallState): BlenderInstallCopy | undefined {
  switch (install.state) {
    case 'not-installed': {
      const { partialBytes, bytes } = install
      // A `bytes` of 0 counts as 1 here, so a partial download then reads 99% and not 0%.
      return partialBytes
        ? {
            title: 'Finish adding 3D modeling',
            detail: `${Math.min(99, percentOf(partialBytes, Math.max(1, bytes)))}% already downloaded.`,
          }
        : { title: 'Add 3D modeling', detail: 'Let Orvane build custom models, textures and effects.' }
    }
    case 'downloading': {
      const { received, total, bytesPerSec, etaSec, resumed, retrying } = install
      const progress = percentOf(received, total)
      if (retrying) return { title: 'Reconnecting', detail: 'Disconnected...', progress }
      const speed = bytesPerSec > 0 && `${formatBytes(bytesPerSec)}/s`
      // Compared with null because 0 seconds is a valid estimate; a false part is filtered out
      // below together with its separator.
      const left = etaSec !== null && formatEta(etaSec)
      return {
        title: resumed ? 'Resuming 3D modeling download' : 'Downloading 3D modeling',
        detail: [`${progress}%`, speed, left].filter(Boolean).join(' · '),
        progress,
      }
    }
    case 'installing':
      return {
        title: 'Installing 3D modeling',
        detail: install.step === 'verifying' ? 'Checking the download' : 'Almost done',
        progress: 'indeterminate',
      }
    case 'error':
      return { title: '3D modeling could not be added', detail: install.message }
    case 'ready':
    case 'unsupported':
      return undefined
  }
}
