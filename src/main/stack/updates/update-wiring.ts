import type { ActionResult, UpdateStatuses } from '../../../shared/stack.ts'
import type { ConfigStore } from '../config/config-store.ts'
import { createListeners } from '../listeners.ts'
import type { Telemetry } from '../telemetry/telemetry.ts'
import { markRendererMounted, takeRevertNotice } from './boot-guard.ts'
import { rendererLayout } from './page-bundles.ts'

const IDLE: UpdateStatuses = {
  renderer: { state: 'idle', bundleVersion: null, error: null },
  app: { state: 'idle', version: null, percent: null, error: null, downloadUrl: null, restartToUpdate: false },
}

export interface UpdateWiringOptions {
  local: boolean
  dataFolder: string
  config: ConfigStore
  telemetry: Telemetry
}

/** The stack's update operations in a build that has neither updater. */
export function createUpdateWiring({ local, dataFolder, config, telemetry }: UpdateWiringOptions) {
  const layout = rendererLayout(dataFolder)
  const listeners = createListeners<[UpdateStatuses]>('[stack] update status listener threw:')

  return {
    operations: {
      updateStatuses: () => IDLE,
      onUpdateStatus: listeners.add,
      markRendererMounted: () => markRendererMounted(layout),
      async checkForUpdates() {
        if (local) return { statuses: IDLE, message: 'Updates are unavailable in local mode.' }
        await config.refresh()
        listeners.notify(IDLE)
        return { statuses: IDLE, message: 'App updates are unavailable in this build.' }
      },
      applyRendererUpdate: async (): Promise<{ applied: boolean; reason: string | null }> => ({
        applied: false,
        reason: 'Renderer updates are unavailable in this build.',
      }),
      restartToUpdate: async (): Promise<ActionResult> => ({
        ok: false,
        reason: 'App updates are unavailable in this build.',
      }),
    },

    reportRendererRevert() {
      const reverted = takeRevertNotice(layout)
      if (!reverted) return
      console.error(`[stack] renderer bundle ${reverted.bundleVersion} was reverted after repeated boot failures.`)
      telemetry.captureUpdateReverted({ tier: 'renderer' })
    },
    dispose: listeners.clear,
  }
}
