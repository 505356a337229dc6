import { memo } from 'react'
import { parseTextBlock, splitMessageBlocks, type TextPart } from './blocks.ts'
import { CodeFence } from './code-fence.tsx'
import { DataTable } from './data-table.tsx'
import { type InlinePart, parseInline } from './inline.ts'
import { MentionChip } from './mention-chip.tsx'
import { classifyMention } from './mentions.ts'
import styles from './message-body.module.css'

/*
 * Parts of a message are told apart by their place: text only ever grows at its end. What stands before keeps its
 * place and its props, so that a growing reply draws nothing but its last part.
 */

/** A message of the model or the user. Nothing in it is markup but the few marks that are read here. */
export const MessageBody = ({ text }: { text: string }) => (
  <div className={styles.message}>
    {splitMessageBlocks(text).map((block, i) =>
      block.type === 'code' ? (
        // biome-ignore lint/suspicious/noArrayIndexKey: see above.
        <CodeFence key={i} lang={block.lang} body={block.body} />
      ) : (
        // biome-ignore lint/suspicious/noArrayIndexKey: see above.
        <TextChunk key={i} body={block.body} listEnd={block.listEnd} />
      ),
    )}
  </div>
)

interface TextChunkProps {
  body: string
  /** The number on which the message's last numbered list ended. */
  listEnd?: number
}

export const TextChunk = memo(function TextChunk({ body, listEnd }: TextChunkProps) {
  // biome-ignore lint/suspicious/noArrayIndexKey: see above.
  return parseTextBlock(body, listEnd).map((part, i) => <Part key={i} part={part} />)
})

function Part({ part }: { part: TextPart }) {
  switch (part.type) {
    case 'heading': {
      const Heading = `h${part.level}` as const
      return (
        <Heading className={styles.heading}>
          <Inline text={part.text} />
        </Heading>
      )
    }
    case 'paragraph':
      return (
        <p className={styles.text}>
          <Inline text={part.text} />
        </p>
      )
    case 'bullets':
      return (
        <ul className={styles.bullets}>
          <Items texts={part.items} />
        </ul>
      )
    case 'numbers':
      return (
        <ol className={styles.numbers} start={part.start}>
          <Items texts={part.items} />
        </ol>
      )
    case 'table':
      return (
        <DataTable
          alignments={part.alignments}
          head={part.head.map(inline)}
          rows={part.rows.map((row) => row.map(inline))}
        />
      )
  }
}

const Items = ({ texts }: { texts: string[] }) =>
  texts.map((text, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: see above.
    <li key={i} className={styles.text}>
      <Inline text={text} />
    </li>
  ))

// biome-ignore lint/suspicious/noArrayIndexKey: see above.
const Inline = ({ text }: { text: string }) => parseInline(text).map((part, i) => <InlineMark key={i} part={part} />)

const inline = (text: string) => <Inline text={text} />

function InlineMark({ part }: { part: InlinePart }) {
  switch (part.type) {
    case 'text':
      return part.text
    case 'bold':
      return <strong>{part.text}</strong>
    case 'code': {
      const mention = classifyMention(part.text)
      return mention ? <MentionChip mention={mention} /> : <code className={styles.code}>{part.text}</code>
    }
    case 'link':
      return (
        <a href={part.url} target="_blank" rel="noreferrer noopener">
          {part.text}
        </a>
      )
  }
}
