import type { BlenderRuntime } from '../blender/runtime.ts'
import type { Handlers } from '../channels.ts'

/** Blender's installation, as the settings show it. */
export const blenderChannels = (blender: BlenderRuntime): Handlers<'blender'> => ({
  'blender:state': blender.installState,
  'blender:install'() {
    // The page polls the state for the progress.
    void blender.install()
    return blender.installState()
  },
  'blender:cancel': blender.cancelInstall,
  'blender:remove': blender.remove,
})
