import { cutHead, cutTail } from '../../shared/text.ts'
import styles from './script-path.module.css'

/** Cuts out the middle, so that start and end stay readable. */
export function middleEllipsis(text: string, maxLen = 72): string {
  if (text.length <= maxLen) return text
  if (maxLen < 8) return cutHead(text, maxLen)
  const kept = maxLen - 1
  const head = Math.ceil(kept * 0.55)
  return `${cutHead(text, head)}…${cutTail(text, kept - head)}`
}

interface ScriptPathProps {
  /** Such as "game.ServerScriptService.Main". */
  path: string
  className?: string
  maxLen?: number
}

export function ScriptPath({ path, className = '', maxLen = 64 }: ScriptPathProps) {
  const shown = middleEllipsis(path, maxLen)
  const lastDot = shown.lastIndexOf('.')
  const leafStart = lastDot > 0 ? lastDot + 1 : 0
  return (
    <span className={`${styles.path} ${className}`} title={path}>
      <span className={styles.folders}>{shown.slice(0, leafStart)}</span>
      <b className={styles.leaf}>{shown.slice(leafStart)}</b>
    </span>
  )
}
