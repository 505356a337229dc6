import { useEffect, useId, useState } from 'react'
import type { Theme } from '../../base/appearance.ts'
import { Skeleton } from '../../controls/skeleton.tsx'
import { CodeFence } from '../message/code-fence.tsx'
import styles from './mermaid-block.module.css'

async function draw(id: string, source: string, theme: Theme): Promise<string> {
  const { default: mermaid } = await import('mermaid')
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    suppressErrorRendering: true,
    fontFamily: getComputedStyle(document.body).fontFamily,
    theme: theme === 'dark' ? 'dark' : 'default',
  })
  const { svg } = await mermaid.render(id, source)
  return keepInside(svg)
}

/** A diagram comes from the model, and what it names may lie anywhere: it loads nothing, and its links leave the window. */
function keepInside(svg: string): string {
  const { documentElement: diagram } = new DOMParser().parseFromString(svg, 'image/svg+xml')
  for (const picture of diagram.querySelectorAll('image')) picture.remove()
  for (const link of diagram.querySelectorAll('a')) {
    link.setAttribute('target', '_blank')
    link.setAttribute('rel', 'noreferrer noopener')
  }
  // Drawn as a picture it would be silent. As a group, its words can be read.
  diagram.setAttribute('role', 'group')
  if (!diagram.hasAttribute('aria-labelledby')) diagram.setAttribute('aria-label', 'Diagram')
  return diagram.outerHTML
}

/** A diagram, or its source when it cannot be drawn. */
export function MermaidBlock({ body, theme }: { body: string; theme: Theme }) {
  const id = `plan-mermaid-${useId().replaceAll(':', '')}`
  const [svg, setSvg] = useState('')
  const [failedSource, setFailedSource] = useState<string>()
  const failed = failedSource === body

  useEffect(() => {
    if (failed) return
    let current = true
    draw(id, body, theme).then(
      (drawing) => current && setSvg(drawing),
      (cause: unknown) => {
        if (!current) return
        console.warn('[plan] diagram not drawn', { cause })
        setFailedSource(body)
        setSvg('')
      },
    )
    return () => {
      current = false
    }
  }, [id, body, theme, failed])

  if (failed) return <CodeFence lang="" body={body} copy={false} />
  if (!svg) return <Skeleton height="8rem" radius={10} label="Rendering diagram" />
  // biome-ignore lint/security/noDangerouslySetInnerHtml: drawn from its source alone, without scripts or styles of its own.
  return <div className={styles.diagram} dangerouslySetInnerHTML={{ __html: svg }} />
}
