import { expect, test } from 'vitest'
import { parseTextBlock, splitMessageBlocks, type TextPart } from './blocks.ts'

const partsOf = (text: string) =>
  splitMessageBlocks(text).flatMap((block) =>
    block.type === 'code' ? `[${block.lang}] ${block.body}` : parseTextBlock(block.body).map(inShort),
  )

function inShort(part: TextPart): string {
  switch (part.type) {
    case 'heading':
      return `h${part.level} ${part.text}`
    case 'paragraph':
      return part.text
    case 'bullets':
      return part.items.map((item) => `• ${item}`).join(' ')
    case 'numbers':
      return part.items.map((item, i) => `${part.numbers[i]}) ${item}`).join(' ')
    case 'table':
      return [part.head, part.alignments, ...part.rows].map((row) => row.join('|')).join(' / ')
  }
}

test.each([
  ['```lua\nprint(1)\n```', ['[lua] print(1)']],
  ['Run ```print(1)``` now', ['Run ```print(1)``` now']],
  ['Type ``` first.\n```lua\nprint("```")\n```\nDone.', ['Type ``` first.', '[lua] print("```")', 'Done.']],
  ['Try: ```lua\nprint(1)```', ['Try: ', '[lua] print(1)']],
  ['````md\n```lua\nx\n```\n````', ['[md] ```lua\nx\n```']],
  ['# One\r\n- a\r\n\r\n```lua\r\nx\r\n```', ['h3 One', '• a', '[lua] x']],
  ['```lua title\nx\n\n```after', ['[lua title] x\n', 'after']],
  ['```lua\nprint(1)', ['[lua] print(1)']],
  ['# One\n### Three\n#### Four\n#Five', ['h3 One', 'h5 Three', '#### Four\n#Five']],
  ['12. a\n40. b', ['12) a 40) b']],
  ['1. a\n\n2. b\n```lua\nx\n```\n3. c\n4. d', ['1) a', '2) b', '[lua] x', '3) c 4) d']],
  ['1. a\n  - more\n2. b\n\n1. again', ['1) a', '  - more', '2) b', '1) again']],
  ['1. a\n1. b\n1. c', ['1) a 2) b 3) c']],
  ['- a\n  - b\n* c', ['• a', '  - b', '• c']],
  ['one\ntwo\n- three', ['one\ntwo', '• three']],
  ['a|b\n-|-\n1|2|3\n4\\|5\nend', ['a|b / left|left / 1|2 / 4|5|', 'end']],
  ['| a | b |\n|:-:|--:|\nx', ['a|b / center|right', 'x']],
  ['a|b\n-|-|-', ['a|b\n-|-|-']],
  ['\n \n', []],
])('%j', (text, expected) => {
  expect(partsOf(text)).toEqual(expected)
})
