import {
  ArrowDown,
  ArrowDownToLine,
  ArrowUp,
  BadgeCheck,
  Boxes,
  Brain,
  ChartColumn,
  Check,
  ChevronDown,
  ChevronRight,
  CircleQuestionMark,
  CircleUserRound,
  Copy,
  Ellipsis,
  ExternalLink,
  Eye,
  FileBox,
  FileCodeCorner,
  FileDown,
  FileLock,
  FileText,
  FileUser,
  Folder,
  FolderPlus,
  Gauge,
  Layers,
  ListChecks,
  LoaderCircle,
  Lock,
  type LucideIcon,
  type LucideProps,
  MessageCircleQuestionMark,
  MessageSquare,
  Monitor,
  Moon,
  Music2,
  PanelLeft,
  PanelRight,
  Paperclip,
  Pencil,
  PersonStanding,
  Play,
  Plus,
  RefreshCw,
  Rotate3d,
  ScrollText,
  Search,
  Settings2,
  Share2,
  ShieldCheck,
  Sparkles,
  Square,
  SquareArrowOutUpRight,
  SquarePen,
  SquareTerminal,
  Sun,
  ThumbsDown,
  ThumbsUp,
  Trash2,
  TriangleAlert,
  Undo2,
  X,
} from 'lucide-react'

/** Icons grow with the text beside them: at the usual text size these are pixels. */
export const iconSize = (size: string | number) => (typeof size === 'number' ? `${size / 16}rem` : size)

const icon =
  (Glyph: LucideIcon, look?: LucideProps) =>
  ({ size = 16, ...props }: LucideProps) => (
    <Glyph size={iconSize(size)} strokeWidth={1.75} aria-hidden {...look} {...props} />
  )

export const IconAccount = icon(CircleUserRound)
export const IconAgent = icon(Rotate3d)
export const IconAnimation = icon(PersonStanding)
export const IconArrowDown = icon(ArrowDown)
export const IconArrowUp = icon(ArrowUp)
export const IconBoxes = icon(Boxes)
export const IconChat = icon(MessageSquare)
export const IconCheck = icon(Check)
export const IconChevron = icon(ChevronRight)
export const IconChevronDown = icon(ChevronDown)
export const IconClose = icon(X)
export const IconCopy = icon(Copy)
export const IconDownload = icon(ArrowDownToLine)
export const IconEdit = icon(Pencil)
export const IconExport = icon(FileDown)
export const IconExportEncrypted = icon(FileLock)
export const IconEye = icon(Eye)
export const IconFile = icon(FileText)
export const IconFolder = icon(Folder)
export const IconFolderPlus = icon(FolderPlus)
export const IconGauge = icon(Gauge)
export const IconHelp = icon(CircleQuestionMark)
export const IconLoader = icon(LoaderCircle)
export const IconLocalScript = icon(FileUser)
export const IconLock = icon(Lock)
export const IconMemory = icon(Brain)
export const IconModuleScript = icon(FileBox)
export const IconMonitor = icon(Monitor)
export const IconMoon = icon(Moon)
export const IconMore = icon(Ellipsis)
export const IconMusic = icon(Music2)
export const IconOpenOutside = icon(ExternalLink)
export const IconPanelRight = icon(PanelRight)
export const IconPaperclip = icon(Paperclip)
export const IconPlan = icon(ListChecks)
export const IconPlay = icon(Play)
export const IconPlus = icon(Plus)
export const IconQuestions = icon(MessageCircleQuestionMark)
export const IconRefresh = icon(RefreshCw)
export const IconScript = icon(FileCodeCorner)
export const IconScrollText = icon(ScrollText)
export const IconSearch = icon(Search)
export const IconSend = icon(ArrowUp, { strokeWidth: 2.25 })
export const IconSettings = icon(Settings2)
export const IconShare = icon(Share2)
export const IconShieldCheck = icon(ShieldCheck)
export const IconSidebar = icon(PanelLeft)
export const IconSparkle = icon(Sparkles)
export const IconSquarePen = icon(SquarePen)
export const IconStop = icon(Square, { fill: 'currentColor' })
export const IconStudioAssistant = icon(Sparkles, { fill: 'currentColor', strokeWidth: 1.25 })
export const IconStudioOpen = icon(SquareArrowOutUpRight, { strokeWidth: 2 })
export const IconSubagents = icon(Layers)
export const IconSun = icon(Sun)
export const IconTerminal = icon(SquareTerminal)
export const IconThumbDown = icon(ThumbsDown)
export const IconThumbUp = icon(ThumbsUp)
export const IconTrash = icon(Trash2)
export const IconUndo = icon(Undo2)
export const IconUsage = icon(ChartColumn)
export const IconVerified = icon(BadgeCheck, { fill: 'currentColor' })
export const IconWarn = icon(TriangleAlert)

export const IconDiscord = (props: React.ComponentProps<'svg'>) => (
  <svg width="1rem" height="1rem" viewBox="0 0 24 24" fill="currentColor" role="img" aria-hidden {...props}>
    <path d="M20.317 4.3698a19.7913 19.7913 0 00-4.8851-1.5152.0741.0741 0 00-.0785.0371c-.211.3753-.4447.8648-.6083 1.2495-1.8447-.2762-3.68-.2762-5.4868 0-.1636-.3933-.4058-.8742-.6177-1.2495a.077.077 0 00-.0785-.037 19.7363 19.7363 0 00-4.8852 1.515.0699.0699 0 00-.0321.0277C.5334 9.0458-.319 13.5799.0992 18.0578a.0824.0824 0 00.0312.0561c2.0528 1.5076 4.0413 2.4228 5.9929 3.0294a.0777.0777 0 00.0842-.0276c.4616-.6304.8731-1.2952 1.226-1.9942a.076.076 0 00-.0416-.1057c-.6528-.2476-1.2743-.5495-1.8722-.8923a.077.077 0 01-.0076-.1277c.1258-.0943.2517-.1923.3718-.2914a.0743.0743 0 01.0776-.0105c3.9278 1.7933 8.18 1.7933 12.0614 0a.0739.0739 0 01.0785.0095c.1202.099.246.1981.3728.2924a.077.077 0 01-.0066.1276 12.2986 12.2986 0 01-1.873.8914.0766.0766 0 00-.0407.1067c.3604.698.7719 1.3628 1.225 1.9932a.076.076 0 00.0842.0286c1.961-.6067 3.9495-1.5219 6.0023-3.0294a.077.077 0 00.0313-.0552c.5004-5.177-.8382-9.6739-3.5485-13.6604a.061.061 0 00-.0312-.0286zM8.02 15.3312c-1.1825 0-2.1569-1.0857-2.1569-2.419 0-1.3332.9555-2.4189 2.157-2.4189 1.2108 0 2.1757 1.0952 2.1568 2.419 0 1.3332-.9555 2.4189-2.1569 2.4189zm7.9748 0c-1.1825 0-2.1569-1.0857-2.1569-2.419 0-1.3332.9554-2.4189 2.1569-2.4189 1.2108 0 2.1757 1.0952 2.1568 2.419 0 1.3332-.946 2.4189-2.1568 2.4189Z" />
  </svg>
)
