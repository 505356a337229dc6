// The Blender release that Orvane installs. Sizes and digests are those that Blender publishes.
import { join } from 'node:path'

export const BLENDER_VERSION = '5.2.1'
export const BLENDER_MAC_TEAM_ID = '68UA947AUU'
const MIRROR_FOLDER = 'https://mirror.blender.org/release/Blender5.2'
const RELEASE_FOLDER = 'https://download.blender.org/release/Blender5.2'
const MAC_FILE = `blender-${BLENDER_VERSION}-macos-arm64.dmg`
const WINDOWS_FOLDER = `blender-${BLENDER_VERSION}-windows-x64`

export interface BlenderAsset {
  url: string
  /** Asked when the first address refuses. Blender's sites refuse programs at times, to keep crawlers away. */
  fallbackUrl?: string
  sha256: string
  bytes: number
  kind: 'dmg' | 'zip'
}

const ASSETS: Record<string, BlenderAsset> = {
  'darwin-arm64': {
    url: `${MIRROR_FOLDER}/${MAC_FILE}`,
    fallbackUrl: `${RELEASE_FOLDER}/${MAC_FILE}`,
    sha256: '6409e21de80994db5f4c4a34486b6fd43cea21085b912f7491c53e923acb65a3',
    bytes: 346_264_899,
    kind: 'dmg',
  },
  'win32-x64': {
    url: `${MIRROR_FOLDER}/${WINDOWS_FOLDER}.zip`,
    fallbackUrl: `${RELEASE_FOLDER}/${WINDOWS_FOLDER}.zip`,
    sha256: '0e631dad7d0cad6d5d18abdd2e2550f6c0213215334eda00ddbd3d22b96ecb2c',
    bytes: 404_851_964,
    kind: 'zip',
  },
}

export const assetFor = (platform: string, arch: string): BlenderAsset | undefined => ASSETS[`${platform}-${arch}`]

export function managedExecutable(rootDir: string, platform: string): string {
  const inside =
    platform === 'darwin' ? ['Blender.app', 'Contents', 'MacOS', 'Blender'] : [WINDOWS_FOLDER, 'blender.exe']
  return join(rootDir, 'install', BLENDER_VERSION, ...inside)
}
