import { type Handlers, later } from '../channels.ts'

/** Blender's installation, as the settings show it. */
export const blenderChannels = (): Handlers<'blender'> => ({
  'blender:state': later('blender:state'),
  'blender:install': later('blender:install'),
  'blender:cancel': later('blender:cancel'),
  'blender:remove': later('blender:remove'),
})
