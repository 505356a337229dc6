import {
  anyOf,
  NO_RESPONSE,
  OUT_OF_CREDIT,
  PROGRAM_NOT_STARTED,
  STEP_LIMIT_REACHED,
} from '../../../shared/run-failures.ts'

// Of a tool's error only the class leaves the machine. A run's error is also reported as text, without secrets and
// paths. In each table the first rule that matches counts.

const CLASSIFIER_RULES = {
  // A request that timed out arrives inside a transport error, and is no disconnect.
  timeout: anyOf(/\btimed out\b|\btimeout\b|-32001\b/),
  denied: anyOf(
    /rejected by user|not allowed in \w+ mode|permission denied|\bdenied\b|refusing to apply/,
    /awaiting build approval|waiting for plan approval|plan draft is already pending|already active from another chat/,
  ),
  syntax_error: anyOf(/\bsyntax\s*errors?\b/),
  // "Handler not found" is a tool that Studio has switched off, not an instance that is missing.
  disconnected: anyOf(
    /(?:handler|method) not found|unknown tool|no such tool|not (?:available|enabled|registered|exposed)/,
    /\bnot connected\b|transport error calling|unable to find an active studio instance|no active studio place/,
    /unable to reach roblox studio|no roblox studio instances|no place is open in roblox studio|required `?studio_id/,
    /econnrefused|epipe|socket hang up|connection closed|\bdisconnected\b/,
  ),
  invalid_input: anyOf(
    /old_string|new_string|must be non-empty|\bis ambiguous\b|must contain at least one|invalid arguments/,
    /needs (?:a non-empty|at least|either)|must be an? (?:object|array|non-empty string)|\bis required\b/,
    /unknown layout template|only allowed under a content service|only roblox documentation urls/,
    /has an invalid option|reserved other option id/,
  ),
  not_found: anyOf(
    /\bnot found\b|does not exist|no such (?:script|instance|asset|place)|could not (?:find|locate)|\b404\b/,
  ),
}

const RUN_ERROR_RULES = {
  // Tested first: the message names a path, in which the words of the other rules may occur.
  program_not_started: PROGRAM_NOT_STARTED,
  out_of_credit: OUT_OF_CREDIT,
  worker_resource_limit: /Error 1102|Worker exceeded resource limits/i,
  context_too_long: /prompt is too long|context.?length|request_too_large|\b413\b/i,
  auth: /\b401\b|unauthorized|invalid.?api.?key|Sign in/i,
  model_unavailable: /API Error:\s*40[34]\b|model_not_found|permission_error|no endpoints found/i,
  overloaded: /\b529\b|overloaded/i,
  rate_limited: /\b429\b|rate.?limit|too many requests/i,
  server_error: /API Error:\s*5\d\d|\b50[234]\b|server_error|api_error/i,
  network: /ENOTFOUND|ENETUNREACH|ECONNREFUSED|ECONNRESET|ETIMEDOUT|fetch failed|network|offline|Could not reach/i,
  no_progress: anyOf(NO_RESPONSE),
  step_limit: anyOf(STEP_LIMIT_REACHED),
}

const firstMatch = (rules: Record<string, RegExp>, text: string) =>
  Object.entries(rules).find(([, pattern]) => pattern.test(text))?.[0]

export const classifyToolError = (errorText = ''): string => firstMatch(CLASSIFIER_RULES, errorText) ?? 'unknown'

export const classifyRunError = (message: string): string => firstMatch(RUN_ERROR_RULES, message) ?? 'other'
