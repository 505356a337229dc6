import type { Theme } from '../../base/appearance.ts'
import { splitMessageBlocks } from '../message/blocks.ts'
import { CodeFence } from '../message/code-fence.tsx'
import message from '../message/message-body.module.css'
import { TextChunk } from '../message/message-body.tsx'
import { MermaidBlock } from './mermaid-block.tsx'

/** A plan's text, with diagrams where it draws them. */
export const PlanBody = ({ text, theme }: { text: string; theme: Theme }) => (
  <div className={message.message}>
    {splitMessageBlocks(text).map((block, i) => {
      if (block.type === 'text') {
        // biome-ignore lint/suspicious/noArrayIndexKey: a part of a text is known by its place.
        return <TextChunk key={i} body={block.body} />
      }
      return block.lang.toLowerCase() === 'mermaid' ? (
        // biome-ignore lint/suspicious/noArrayIndexKey: see above.
        <MermaidBlock key={i} body={block.body} theme={theme} />
      ) : (
        // biome-ignore lint/suspicious/noArrayIndexKey: see above.
        <CodeFence key={i} lang={block.lang} body={block.body} copy={false} />
      )
    })}
  </div>
)
