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
import { type ActionCategory, FILE_ICON_TOOLS } from './categories.ts'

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

const VERB_ICONS: [verbs: string[], icon?: typeof IconEdit][] = [
  [['Started', 'Stopped', 'Playtested', 'Mapped', 'Mapping', 'Sent', 'Sending']],
  [['Ran', 'Running'], IconTerminal],
  [['Judged', 'Screenshotted', 'Captured', 'Capturing'], IconEye],
  [['Shared'], IconShare],
]

/** The icon that a lead carries: most need none. */
export function ToolRowIcon({ verb, tool = '' }: { verb: string; tool?: string }) {
  const known = VERB_ICONS.find(([verbs]) => verbs.includes(verb))
  const Icon = known ? known[1] : FILE_ICON_TOOLS.has(tool) && IconFile
  return Icon ? <Icon size={SIZE} /> : null
}
