/*
 * Gives one connected outside agent its own MCP server of Studio tools, and a way to close it. A
 * call that goes through `wrapHandler` has its input sanitized, waits until Play has stopped,
 * looks up its place, is checked by `refusal`, may take Play, and then runs in that place before
 * `verification` finishes the result. The abort controller and `owner` are shared by all of these
 * steps: the first marks the session as closed, the second identifies it to `play`.
 */
import { randomUUID } from 'node:crypto'
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import {
  bareToolName,
  MEMORY_TOOL_NAMES,
  PLAY_TOOLS,
  READ_ONLY_TOOL_NAMES,
  STUDIO_TOOL_NAMES,
} from '../../shared/tool-names.ts'
import { EXECUTE_SOURCE_WRITE_DENIAL, writesScriptSource } from '../agent/control/luau-source-writes.ts'
import type { AgentCore } from '../agent/core.ts'
import { ConsoleAccumulator } from '../capture/console-accumulator.ts'
import type { StudioClient } from '../studio/client.ts'
import type { ToolRunner } from '../tools/tool.ts'
import type { ToolServerContext } from '../tools/tool-context.ts'
import { errorResult } from '../tools/tool-result.ts'
import { guideTool } from './guide-tool.ts'
import {
  EXTERNAL_GUIDE_TOOL,
  EXTERNAL_INSTRUCTIONS,
  EXTERNAL_TOOL_NAMES,
  EXTERNAL_UNDO_TOOL,
  sanitizeExternalInput,
} from './offer.ts'
import { stripInAppMentions, stripInAppMentionsFromResult } from './playbook.ts'
import { offerPrompts } from './prompts.ts'
import { createSessionEdits } from './session-edits.ts'
import type { ExternalSession } from './socket-server.ts'
import { createStudioView } from './studio-view.ts'
import { createVerificationTrailer, type VerificationScope } from './verification-trailer.ts'

const SESSION_CLOSED = 'This Orvane session has closed.'
const PLAY_OWNED = 'Play mode is owned by another chat or session. Stop it there, then retry.'

/** Tools whose results recommend other tools that only Orvane's own agent has. */
const STRIP_RESULT_TOOLS = ['visual_check', 'ui_layout_check', 'activate_skill', 'deploy_layout_template']

const MEMORY_TOOLS = MEMORY_TOOL_NAMES.map(bareToolName)
const READ_ONLY_TOOLS = [...READ_ONLY_TOOL_NAMES.map(bareToolName), EXTERNAL_GUIDE_TOOL]

/**
 * The tables here hold bare names, while `play` is asked with prefixed ones: `execute_luau`
 * becomes `mcp__orvane__execute_luau`.
 */
const qualified = (name: string) => `mcp__orvane__${name}`

type ToolInput = Record<string, unknown>

export interface SessionOptions {
  /** Returns why the tools may not be used now, if so. Called before every call of a tool. */
  gate(): string | undefined
}

/** Returns null while Studio's MCP program cannot be started. */
export async function openExternalSession(core: AgentCore, options: SessionOptions): Promise<ExternalSession | null> {
  // The refresh can fill in `core.state.studio`, so the next line reads it again instead of
  // keeping an earlier value.
  if (!core.state.studio) await core.link.refresh()
  return core.state.studio ? createExternalSession(core, core.state.studio, options) : null
}

/**
 * The Studio tools for one outside agent. It shares Play and the edit queue with the chats, but nobody reviews its
 * calls: its own client asks the user.
 */
function createExternalSession(core: AgentCore, client: StudioClient, { gate }: SessionOptions): ExternalSession {
  const { state, play } = core
  const { studio, inPlace, activePlace } = createStudioView(core, client)
  const verification = createVerificationTrailer(activePlace)
  // Read once per session, so the tool list, the system prompt and the memory listing all agree
  // for as long as the client is connected.
  const caps = { vision: true, memory: core.isMemoryEnabled() }
  const abort = new AbortController()
  // `end` is the session's own `close`, so ending this owner closes the whole session and not just
  // its Play. `windowId` is filled in by the calls themselves.
  const owner = { id: `external-${randomUUID()}`, windowId: undefined as string | undefined, end: close }
  let closing: Promise<void> | undefined

  const sessionBlocked = () => (abort.signal.aborted ? SESSION_CLOSED : gate())

  function refusal(name: string, input: ToolInput): string | undefined {
    if (abort.signal.aborted) return SESSION_CLOSED
    // Signing out must not leave the game running.
    const stopsOwnPlay = name === 'start_stop_play' && input.is_start === false && play.holds(owner)
    // Only an explicit `is_start: false` from the session that holds Play skips the gate. A
    // missing `is_start`, or Play held by someone else, is gated like any other call.
    const gated = stopsOwnPlay ? undefined : gate()
    if (gated) return gated
    if (name === 'execute_luau' && typeof input.code === 'string' && writesScriptSource(input.code)) {
      return EXECUTE_SOURCE_WRITE_DENIAL
    }
    return play.playModeConflict(owner, qualified(name)) ? PLAY_OWNED : undefined
  }

  async function runAndVerify(
    name: string,
    input: ToolInput,
    run: () => Promise<CallToolResult>,
    scope?: VerificationScope,
  ) {
    // Taken before `run()`, so that a success and a failure are both recorded against the revision
    // at which the call was let in.
    const admittedAt = scope?.tracker.captureRevision()
    let result: CallToolResult
    try {
      result = await run()
    } catch (cause) {
      // A throw never reaches `verification.finish`, so the tracker learns of the failed call here
      // before the error goes on to the caller.
      scope?.tracker.onToolDone(name, input, { isError: true }, admittedAt)
      throw cause
    }
    // Stripping comes before `finish`, so whatever `finish` adds is not itself stripped.
    const shown = STRIP_RESULT_TOOLS.includes(name) ? stripInAppMentionsFromResult(result) : result
    return verification.finish(shown, { name, input, scope, admittedAt })
  }

  const wrapHandler = (name: string, handler: ToolRunner) => async (given: ToolInput, signal: AbortSignal) => {
    const input = sanitizeExternalInput(name, given)
    // Answers at once instead of waiting for Play on behalf of a closed session. `refusal` tests
    // the same thing again, because the session may close during the two awaits below.
    if (abort.signal.aborted) return errorResult(SESSION_CLOSED)
    await play.whenStopped(signal)
    const scope = await verification.lookUpScope()

    // No `await` may stand between this check and `markPlayModeIfNeeded`, or two callers could both take Play.
    const refused = refusal(name, input)
    if (refused) return errorResult(refused)
    // While this session holds Play, `windowId` stays at the place where Play was taken, even if a
    // later call finds another place active.
    if (!play.holds(owner)) owner.windowId = scope?.placeId
    play.markPlayModeIfNeeded(owner, qualified(name), input)

    const call = () => runAndVerify(name, input, () => inPlace(scope?.placeId, () => handler(input, signal)), scope)
    // Play tools run inside `whilePlayIsUsed`, which is why the work is passed as a function and
    // not started yet.
    return PLAY_TOOLS.has(name) ? play.whilePlayIsUsed(owner, call) : call()
  }

  function close(): Promise<void> {
    // Aborting first makes calls still waiting in `wrapHandler` end with the closed message, so
    // they cannot take Play after it was given back. Closing again returns the same promise.
    abort.abort()
    closing ??= play.giveBackFor(owner)
    return closing
  }

  // `edits` goes into the tool context and `undoTool` into the extra tools, so both work on the
  // same session's edits and the same edit queue.
  const { edits, undoTool } = createSessionEdits({
    studio,
    queueEdit: state.queueEdit,
    verification,
    activePlace,
    sessionBlocked,
    playModeConflict: () => play.playModeConflict(owner, STUDIO_TOOL_NAMES.editScript),
    onUndone: core.outdateManifest,
  })

  async function listMemory() {
    // The project key is read only after this wait, from the snapshot as it then stands.
    await activePlace()
    return core.memory.list(state.snapshot?.projectKey ?? '')
  }

  const context: ToolServerContext = {
    runId: owner.id,
    signal: abort.signal,
    provider: { baseUrl: '', authToken: '' },
    model: '',
    edits,
    memory: core.memory.memoryOf({}),
    console: new ConsoleAccumulator(),
    // What the client still has in its context is not known here, so a skill always comes whole.
    registerActiveSkill: () => ({ first: true }),
    onFindings() {},
    onPlaceChange: core.outdateManifest,
    onShapeEvent: (kind, extra) => state.account((hooks) => hooks.onShapeEvent(kind, extra)),
  }

  const server = core.buildStudioServer(studio, context, 'agent', caps, {
    toolNames: EXTERNAL_TOOL_NAMES.filter((name) => caps.memory || !MEMORY_TOOLS.includes(name)),
    readOnlyToolNames: READ_ONLY_TOOLS,
    instructions: EXTERNAL_INSTRUCTIONS,
    describe: (_, description) => stripInAppMentions(description),
    wrapHandler,
    extraTools: {
      [EXTERNAL_GUIDE_TOOL]: guideTool({
        systemPrompt: core.systemPrompt({ mode: 'agent', caps }).join('\n\n'),
        sessionBlocked,
        listMemory: caps.memory ? listMemory : undefined,
      }),
      [EXTERNAL_UNDO_TOOL]: undoTool,
    },
  })
  offerPrompts(server)
  return { server, close }
}
