import {
  IconBoxes,
  IconEdit,
  IconEye,
  IconFile,
  IconPlay,
  IconScrollText,
  IconSearch,
  IconShare,
  IconSparkle,
  IconTerminal,
} from '../../base/icons.tsx'
import type { ActionCategory } from './categories.ts'
import { categoryOf, FILE_ICON_TOOLS } from './tools.ts'

const SIZE = 13

const CATEGORY_ICONS: Partial<Record<ActionCategory, typeof IconEdit>> = {
  edit: IconEdit,
  file: IconFile,
  search: IconSearch,
  docs: IconScrollText,
  memory: IconScrollText,
  luau: IconTerminal,
  command: IconTerminal,
  instance: IconBoxes,
  play: IconPlay,
  asset: IconSparkle,
  view: IconEye,
  share: IconShare,
}

export function CategoryIcon({ category }: { category: ActionCategory }) {
  const Icon = CATEGORY_ICONS[category]
  return Icon && <Icon size={SIZE} />
}

/** Marks a row that names a script or an instance. */
export const FileIcon = ({ tool }: { tool: string }) => FILE_ICON_TOOLS.has(tool) && <IconFile size={SIZE} />

/** Shown in place of a running call's orb. Most tools need no icon. */
export function RunningIcon({ tool }: { tool: string }) {
  if (categoryOf(tool) === 'luau') return <IconTerminal size={SIZE} />
  return tool === 'screen_capture' ? <IconEye size={SIZE} /> : <FileIcon tool={tool} />
}
