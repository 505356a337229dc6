import { STUDIO_TOOL_NAMES } from '../../src/shared/tool-names.ts'
import type { Content, ModelRequest, Turn } from './model.ts'

const { gameTree, scriptRead, editScript } = STUDIO_TOOL_NAMES

const INTRODUCTION =
  'I am the stand-in for a language model: I say the same to everybody, but the place I look at is the one that is open.'
const FAREWELL =
  'That is how a turn goes: I look, I propose, and you decide. Add your OpenRouter key in Settings → Advanced (click Customize at the bottom left), and a real model works with this place.'

/** What the tools answered, in order. */
function toolResults({ messages }: ModelRequest): string[] {
  return messages
    .flatMap(({ content }) => (typeof content === 'string' ? [] : content))
    .filter(({ type }) => type === 'tool_result')
    .map(({ content }) => (typeof content === 'string' ? content : textOf(content as Content[])))
}

const textOf = (content: Content[] = []) => content.map(({ text = '' }) => text).join('\n')

/** A first turn for a developer who has no model yet: it reads the place, proposes an edit and says what it is. */
export function welcome(request: ModelRequest): Turn {
  // The whole turn was played: the application asks about its change, or the user goes on.
  if (JSON.stringify(request.messages).includes(FAREWELL)) return { text: FAREWELL }

  const canCall = (name: string) => request.tools?.some((tool) => tool.name === name)
  const [tree, source, edit] = toolResults(request)

  if (tree === undefined && canCall(gameTree)) {
    return {
      thinking: 'First I look for the scripts of this place.',
      text: INTRODUCTION,
      calls: [{ name: gameTree, input: { instance_type: 'LuaSourceContainer', max_depth: 10 } }],
    }
  }
  const script = /game\.\S+/.exec(tree ?? '')?.[0]
  if (!script) return { text: `${INTRODUCTION} ${FAREWELL}` }
  if (source === undefined) {
    return { text: `I read ${script}.`, calls: [{ name: scriptRead, input: { target_file: script } }] }
  }
  const firstLine = /^\s*1→(.*\S.*)$/m.exec(source)?.[1]
  if (edit === undefined && firstLine && canCall(editScript)) {
    const edits = [{ old_string: firstLine, new_string: `-- Orvane was here.\n${firstLine}` }]
    return {
      text: 'I propose a line at its top. You decide whether it is written.',
      calls: [{ name: editScript, input: { target_file: script, edits } }],
    }
  }
  return { text: FAREWELL }
}
