// Builds this system's installer into release/. npm installs the agent runtime's program for this system and
// processor only, so each installer is built on a machine of its own kind.
import { build } from 'electron-builder'
import { installerConfig } from '../packaging/installer.ts'
import { readBuildSettings } from '../src/main/stack/build-settings.ts'
import { ANALYSER_FOLDER, needAnalyser } from './need-analyser.ts'

const analyser = await needAnalyser()
if (!analyser.ok) {
  console.error(`The Luau analyser could not be downloaded (${analyser.error}). No installer is built without it.`)
  process.exit(1)
}
console.log('Building Orvane and its installer …')
await import('./build.ts')

const { updateFeedUrl } = readBuildSettings('.')
const config = installerConfig({ analyserFolder: ANALYSER_FOLDER, outputFolder: 'release', updateFeedUrl })
await build({ config, publish: 'never' })
console.log('Done: see the folder release/.')
