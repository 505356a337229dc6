import { memo } from 'react'
import { parseTextBlock, splitMessageBlocks, type TextPart } from './blocks.ts'
import { CodeFence } from './code-fence.tsx'
import { DataTable } from './data-table.tsx'
import { type InlinePart, parseInline, trimTrailingPartialToken } from './inline.ts'
import { MentionChip } from './mention-chip.tsx'
import { classifyMention } from './mentions.ts'
import styles from './message-body.module.css'

/*
 * Parts of a message are told apart by their place: text only ever grows at its end. What stands before keeps its
 * place and its props, so that a growing reply draws nothing but its last part.
 */

interface MessageBodyProps {
  text: string
  /** The text is still appearing, and may end in the middle of a mark. */
  isPartial?: boolean
}

/** A message of the model or the user. Nothing in it is markup but the few marks that are read here. */
export const MessageBody = ({ text, isPartial = false }: MessageBodyProps) => (
  <div className={styles.message}>
    {splitMessageBlocks(isPartial ? text.replace(HALF_FENCE, '') : text).map((block, i, { length }) =>
      block.type === 'code' ? (
        // biome-ignore lint/suspicious/noArrayIndexKey: see above.
        <CodeFence key={i} lang={block.lang} body={block.body} />
      ) : (
        // biome-ignore lint/suspicious/noArrayIndexKey: see above.
        <TextChunk key={i} body={isPartial && i === length - 1 ? trimTrailingPartialToken(block.body) : block.body} />
      ),
    )}
  </div>
)

const HALF_FENCE = /\n`{1,2}$/

export const TextChunk = memo(function TextChunk({ body }: { body: string }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: see above.
  return parseTextBlock(body).map((part, i) => <Part key={i} part={part} />)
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
        <ul className={styles.bullets} dir="auto">
          <Items texts={part.items} />
        </ul>
      )
    case 'numbers':
      return (
        <ol
          className={styles.numbers}
          dir="auto"
          style={{ '--digits': String(part.numbers.reduce((a, b) => Math.max(a, b))).length }}
        >
          <Items texts={part.items} numbers={part.numbers} />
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

const Items = ({ texts, numbers }: { texts: string[]; numbers?: number[] }) =>
  texts.map((text, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: see above.
    <li key={i} className={styles.text} value={numbers?.[i]}>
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
      return mention ? (
        <MentionChip mention={mention} />
      ) : (
        <code className={styles.code} dir="ltr">
          {part.text}
        </code>
      )
    }
    case 'link':
      return (
        // The label may name another address, and the window shows none by itself.
        <a href={part.url} title={part.url} target="_blank" rel="noreferrer noopener">
          {part.text}
        </a>
      )
  }
}
