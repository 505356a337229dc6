import { RUN_REFUSED } from '../../shared/agent-events.ts'
import { DISCORD_INVITE_URL } from '../../shared/build-settings.ts'
import {
  ADD_API_KEY,
  ANSWERS_REQUIRED,
  anyOf,
  ENDED_EARLY,
  FAILING_CALL_REPEATED,
  isProviderAuthError,
  MODEL_MISSING,
  MODEL_NEEDS_ACCOUNT,
  MODEL_NEEDS_UPDATE,
  MODEL_READS_NO_IMAGES,
  MODEL_UNAVAILABLE,
  NO_API_KEY,
  NO_PLAN_DRAFT,
  NO_REPLY,
  NO_RESPONSE,
  NO_SUCH_REVIEW,
  OUT_OF_CREDIT,
  PLACE_CHANGED,
  PLAN_DECISION_REQUIRED,
  PROGRAM_ENDED,
  PROGRAM_NOT_STARTED,
  SERVICE_UNREACHABLE,
  SETTINGS_FORBID_MODEL,
  SETTINGS_SHARE_CHAT,
  SETTINGS_STOPPED_AGENT,
  SIGN_IN_TO_RUN,
  STARTING_UP,
  STEP_LIMIT_REACHED,
  STUDIO_LOST,
  STUDIO_NOT_CONNECTED,
  UNDO_STOPPED,
} from '../../shared/run-failures.ts'
import { NOTHING_UNDONE } from '../../shared/undo.ts'

/** What the user reads about a failure, and what can be done about it. */
export interface ParsedError {
  friendly: string
  resolution?: string
  /** False for a text that no rule knows. */
  known: boolean
  action: 'none' | 'retry' | 'continue'
}

const OR_TELL_US = DISCORD_INVITE_URL && ' If it keeps happening, join the Orvane Discord to let us know.'

const GENERIC: ParsedError = {
  friendly: 'An unknown error occurred.',
  resolution: `Try again.${OR_TELL_US}`,
  known: false,
  action: 'retry',
}

export const SIGN_IN_FIRST = 'Sign in to run the agent.'

const BAD_KEY: ParsedError = {
  friendly: "That API key isn't working.",
  resolution: 'Check Settings → Advanced, or sign in under Settings → Account.',
  known: true,
  action: 'none',
}

type Rule = [test: RegExp, friendly: string, resolution: string, action: ParsedError['action']]

/** The first rule that matches is used. */
const PATTERNS: Rule[] = [
  [
    PROGRAM_NOT_STARTED,
    "Orvane's agent program could not start.",
    'A virus scanner may have blocked or removed it. Allow Orvane there, then install Orvane again.',
    'none',
  ],
  [
    PROGRAM_ENDED,
    "Orvane's agent program has stopped.",
    'The details may say why. Send your message again, or show them to whoever manages this computer.',
    'none',
  ],
  [
    anyOf(SETTINGS_SHARE_CHAT),
    SETTINGS_SHARE_CHAT,
    'So Orvane has not sent it. Ask the administrator to switch that off.',
    'none',
  ],
  [
    anyOf(SETTINGS_STOPPED_AGENT),
    SETTINGS_STOPPED_AGENT,
    'The details say why. Ask the administrator what is allowed.',
    'none',
  ],
  [anyOf(SETTINGS_FORBID_MODEL), SETTINGS_FORBID_MODEL, 'Switch to a different model, then send again.', 'none'],
  [
    anyOf(STUDIO_LOST),
    'Lost connection to Studio.',
    'Make sure your place is open, then send your message again.',
    'none',
  ],
  [
    anyOf(STUDIO_NOT_CONNECTED, /not connected|AgentCore\.run called before a successful connect|No project connected/),
    "Studio isn't connected.",
    'Make sure your place is open in Roblox Studio, then send again.',
    'none',
  ],
  [
    anyOf(SIGN_IN_TO_RUN, /Sign in (?:again )?to continue|You were signed out/),
    SIGN_IN_FIRST,
    'Open Settings → Account and sign in, then send again.',
    'none',
  ],
  [
    anyOf(NO_API_KEY, ADD_API_KEY, /No API key|OpenRouter key/),
    'Add an API key before sending.',
    'Add your OpenRouter key in Settings → Advanced.',
    'none',
  ],
  [
    anyOf(MODEL_NEEDS_ACCOUNT),
    'This model needs a Orvane account.',
    'It does not run with your own API key. Pick another model.',
    'none',
  ],
  [
    anyOf(MODEL_READS_NO_IMAGES, /cannot read images/),
    'This model cannot read images.',
    'Remove the attachment or pick another model.',
    'none',
  ],
  [
    anyOf(MODEL_NEEDS_UPDATE, /^Update Orvane/),
    'This model needs a newer Orvane.',
    'Update Orvane, then send again.',
    'none',
  ],
  [anyOf(MODEL_MISSING, /No model selected/), 'No model selected.', 'Pick a model, then send again.', 'none'],
  [anyOf(STARTING_UP), 'Orvane is still starting up.', 'Wait a moment and send again.', 'retry'],
  [/Too many requests\. Try again in a moment/i, 'Too many requests.', 'Wait a moment, then send again.', 'retry'],
  [
    anyOf(SERVICE_UNREACHABLE, /Could not reach (?:the service|Orvane)/),
    "Can't reach Orvane.",
    'Check your internet connection, then try again.',
    'retry',
  ],
  [
    MODEL_UNAVAILABLE,
    "This model isn't available right now.",
    'Switch to a different model, then send again. If all models fail, check openrouter.ai/settings/privacy.',
    'none',
  ],
  [
    /^(?:agent query failed:\s*)?max_output_tokens$|exceeded the \d+ output token maximum/i,
    "The reply hit the model's length limit.",
    'Send another message to continue from here.',
    'continue',
  ],
  [
    /^(?:agent query failed:\s*)?server_error$|API Error: (?!529)5\d\d\b/i,
    'The AI service hit a problem on its end.',
    'Wait a moment and try again, or switch to a different model.',
    'retry',
  ],
  [
    /\b429\b|API Error: 529\b|rate.?limit|overloaded|too many requests|upstream_provider_shared_pool/i,
    'This model is overloaded right now.',
    'Wait a moment and try again, or switch to a different model.',
    'retry',
  ],
  [
    /empty or malformed response|not a Message|returned an empty|stream (?:idle|stalled|ended|closed)|terminated unexpectedly/i,
    "The reply didn't come through.",
    'This is usually a brief hiccup on the AI service. Try again, or switch to a different model.',
    'retry',
  ],
  [
    /prompt is too long|context.?length|context window|maximum context|request_too_large|request too large|\b413\b|too many tokens/i,
    'This chat is too long for the model.',
    'Compact the chat or start a new one, then send again.',
    'none',
  ],
  [
    /content.?policy|usage policy|content.?filter|stop_reason[^a-z]*refusal|violates (?:our|the )/i,
    "The model couldn't help with that request.",
    'Rephrase it and try again, or switch to a different model.',
    'none',
  ],
  [
    OUT_OF_CREDIT,
    'There is no credit left on your API key.',
    'Add credit or raise the limit of the key where it comes from, then send again.',
    'none',
  ],
  [
    /API Error: 40[34]\b|\b403\b.*forbidden|permission_error|no endpoints found|not available in your region/i,
    "This model isn't available to you right now.",
    'Switch to a different model, then send again.',
    'none',
  ],
  [
    /API Error: 400\b|invalid_request_error|\b400\b.*(?:bad request|invalid)/i,
    "That request couldn't be processed.",
    'Try again. If it keeps happening, start a new chat or switch to a different model.',
    'retry',
  ],
  [
    /API Error:|mid-response|response above may be incomplete/i,
    'The reply was interrupted.',
    'Wait a moment and try again, or switch to a different model.',
    'retry',
  ],
  [
    anyOf(NO_RESPONSE),
    "Didn't get a response in time.",
    'Check your internet connection, then send again. The AI service may be overloaded or having issues.',
    'retry',
  ],
  [
    /No message found with message\.uuid/i,
    "Couldn't resume this chat's prior session.",
    'Try again. If it keeps happening, start a new chat.',
    'retry',
  ],
  [
    /ENOTFOUND|ENETUNREACH|ECONNREFUSED|ECONNRESET|ETIMEDOUT|network|fetch failed|getaddrinfo|offline|ERR_INTERNET_DISCONNECTED|ERR_NETWORK_CHANGED|Could not reach|timed out|upstream_unavailable|service is unavailable|not responding/i,
    "Can't connect right now.",
    'Check your internet connection, then try again.',
    'retry',
  ],
  [
    anyOf(FAILING_CALL_REPEATED),
    'The agent got stuck on a step that kept failing.',
    'Tell it what to try instead.',
    'none',
  ],
  [
    anyOf(STEP_LIMIT_REACHED),
    'This run reached its step limit.',
    'Try sending a new message to continue from here.',
    'continue',
  ],
  [
    anyOf(ENDED_EARLY),
    'The run stopped before it finished.',
    'Try again. If it keeps stopping, start a new chat.',
    'retry',
  ],
  [
    anyOf(NO_SUCH_REVIEW, NO_PLAN_DRAFT),
    'That review is no longer waiting.',
    'It may have already been handled. Try sending a new message.',
    'none',
  ],
  [
    anyOf(UNDO_STOPPED, /Couldn't undo/),
    "Couldn't undo those changes.",
    "Use Studio's Edit → Undo if you need to revert manually.",
    'none',
  ],
  [
    anyOf(ANSWERS_REQUIRED, PLAN_DECISION_REQUIRED, /Approve failed/),
    "Couldn't apply that change.",
    'Check the diff and try approving again, or reject and ask the agent to revise.',
    'none',
  ],
  [
    /Play mode (?:was started by|is already active by|is already active from) another chat/i,
    'Play mode is already running in another chat.',
    'Stop Play there first, then try again.',
    'none',
  ],
  [
    /Couldn't reject that review/i,
    "Couldn't reject that review.",
    'Try again, or stop the agent and try again.',
    'none',
  ],
  [
    /Could not send plan feedback/i,
    "Couldn't send plan feedback.",
    'Try again, or reject the plan and start a new one.',
    'none',
  ],
  [
    /Couldn't (?:save|load) this chat/i,
    "Couldn't save or load this chat.",
    'Try again. Your messages are still saved.',
    'none',
  ],
  [
    /Something went wrong on our side|request was not valid|conflicting state|account cannot perform that action/i,
    'Orvane hit a server error.',
    `Wait a moment and try again.${OR_TELL_US}`,
    'retry',
  ],
  [/^Cancelled\.?$/i, 'Request cancelled.', 'Send again when you are ready.', 'none'],
]

/** Our own words before the text of an error from elsewhere. */
const UNWRAP_PREFIXES = [/^Failed to start:\s*([\s\S]*)$/i, /^agent query failed:\s*([\s\S]*)$/i]

/** The backend's refusals without a reason of their own. `PATTERNS` has better advice for them. */
const STANDARD_REFUSAL =
  /Too many requests\. Try again in a moment|Something went wrong on our side|request was not valid|conflicting state|account cannot perform that action|service is unavailable/i

const refusalIn = (text: string): string | undefined => text.split(RUN_REFUSED)[1]?.trim()

export function parseError(raw: string): ParsedError {
  const text = raw.trim()
  if (!text) return GENERIC
  const refusal = refusalIn(text)
  if (refusal && !STANDARD_REFUSAL.test(refusal)) return { friendly: refusal, known: true, action: 'none' }
  if (text.startsWith(NOTHING_UNDONE)) return { friendly: text, known: true, action: 'none' }
  if (isProviderAuthError(text)) return BAD_KEY
  for (const [test, friendly, resolution, action] of PATTERNS) {
    if (test.test(text)) return { friendly, resolution, known: true, action }
  }
  const payload = UNWRAP_PREFIXES.map((wrapper) => wrapper.exec(text)?.[1]?.trim()).find(Boolean)
  return payload ? parseError(payload) : GENERIC
}

/** The technical detail follows these words. */
const TRACE_PREFIXES = [
  ...UNWRAP_PREFIXES,
  new RegExp(`^${ENDED_EARLY} \\(([\\s\\S]*)\\)\\.?$`),
  /^Approve failed:\s*([\s\S]*)$/i,
  UNDO_STOPPED,
  /^Couldn't reject that review:\s*([\s\S]*)$/i,
  /^Could not send plan feedback:\s*([\s\S]*)$/i,
  /^Couldn't save this chat:\s*([\s\S]*)$/i,
]

/** Messages that were written for the user and hold no technical detail. */
const PREWRITTEN_RAW = [
  SETTINGS_SHARE_CHAT,
  SETTINGS_FORBID_MODEL,
  STUDIO_LOST,
  STUDIO_NOT_CONNECTED,
  NO_REPLY,
  NO_RESPONSE,
  STEP_LIMIT_REACHED,
  'AgentCore.run called before a successful connect()',
  "Couldn't undo those edits. Nothing was changed back.",
  'Approve failed',
  PLACE_CHANGED,
  'No model selected',
  MODEL_NEEDS_ACCOUNT,
  MODEL_READS_NO_IMAGES,
  'Update Orvane to use this model.',
  MODEL_NEEDS_UPDATE,
  SIGN_IN_TO_RUN,
  STARTING_UP,
  NO_API_KEY,
  ADD_API_KEY,
  'Sign in again to continue.',
  SERVICE_UNREACHABLE,
  'Too many requests. Try again in a moment.',
]

const REDUNDANT_TRACE = /^(?:StudioClient )?not connected$/i

const isPlain = (text: string) => PREWRITTEN_RAW.some((words) => text.startsWith(words))

/** The desktop puts the name of the channel before the message of a failed call. */
const stripIpcWrapper = (text: string) =>
  text.replace(/^Error invoking remote method '[^']*':\s*(?:Error:\s*)?/i, '').trim()

/** A provider's code such as "rate_limit", which tells a person nothing. */
const isBareSdkToken = (text: string) => /^[a-z]\w*$/i.test(text)

const normalizeErrorText = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\s]/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()

/** The part of the raw text worth showing beside the friendly words. */
export function extractErrorTrace(raw: string): string | undefined {
  const text = raw.trim()
  if (!text || refusalIn(text)) return undefined
  const wrapped = TRACE_PREFIXES.map((prefix) => prefix.exec(text)).find(Boolean)
  if (wrapped) {
    const detail = stripIpcWrapper((wrapped[1] ?? '').trim())
    return detail && !isBareSdkToken(detail) && !isPlain(detail) ? detail : undefined
  }
  if (isPlain(text) || REDUNDANT_TRACE.test(text)) return undefined
  const { known, friendly, resolution = '' } = parseError(text)
  return known && normalizeErrorText(`${friendly} ${resolution}`).includes(normalizeErrorText(text)) ? undefined : text
}

/** Why an approval had to wait, as its warning says it. */
export function parseBlockedMessage(raw: string): string {
  if (raw.includes(PLACE_CHANGED)) {
    return 'Switch Studio back to the original place, or start a new chat for the place you have open now.'
  }
  return /Blocked/i.test(raw) ? 'Check Studio and try approving again.' : raw
}
