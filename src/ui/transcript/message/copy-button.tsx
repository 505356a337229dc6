import { useEffect, useState } from 'react'
import { IconCheck, IconCopy } from '../../base/icons.tsx'
import { Button } from '../../controls/button.tsx'
import { Tooltip } from '../../controls/tooltip.tsx'

const COPIED_MS = 1500

interface CopyButtonProps {
  text: string
  className?: string
  disabled?: boolean
}

export function CopyButton({ text, className, disabled = false }: CopyButtonProps) {
  const [copied, setCopied] = useState(0)

  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(0), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])

  const copy = () => {
    navigator.clipboard.writeText(text).then(
      () => setCopied((count) => count + 1),
      (cause: unknown) => console.warn('[clipboard] not copied', { cause }),
    )
  }

  return (
    <Tooltip label={copied ? 'Copied' : 'Copy'} answersPress>
      <Button
        kind="ghost"
        size="small"
        className={className}
        aria-label="Copy"
        data-icon-only
        disabled={disabled || !text}
        onClick={copy}
      >
        {copied ? <IconCheck size={14} /> : <IconCopy size={14} />}
      </Button>
    </Tooltip>
  )
}
