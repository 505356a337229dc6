/*
 * Offers the agent three ways to the scripts of the place: reading one by lines, finding them by
 * name and searching their contents. Both searches share one ending, which caps the text before it
 * adds the Play hint, so the cap cannot cut the hint away. Reads are shaped by their line range
 * instead. Studio's mode is asked for anew whenever a hint depends on it, because the game can
 * start or stop between two calls.
 */
import { z } from 'zod'
import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { readableModel } from '../../studio/data-model.ts'
import { fromGame } from '../../studio/paths.ts'
import { findScriptPath, isBeyondEnd, readScriptListing } from '../../studio/script-source.ts'
import { prefixResultPaths } from '../game-paths.ts'
import { optionalNonZero, type ToolGroup, tool, wholeNumber } from '../tool.ts'
import { capToolText, studioError, textResult, toToolResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'
import { correctedScriptGrep } from './script-grep.ts'
import { hasLines, scriptReadCallArgs, shapeScriptRead } from './script-listing.ts'

const PLAY_HINT =
  "Studio is in Play mode, where script tools only see the running client's copy. Call start_stop_play({ is_start: false }) to read the saved scripts (server scripts are only visible in Edit)."

const PATH_HINT =
  'Check the path: it must start with game. Find a script by name with script_search, or by content with script_grep.'

export function scriptTools({ studio }: Toolbox): ToolGroup {
  /** An earlier server of Studio searches and reads the saved scripts also while the game runs. */
  const areSavedScriptsHidden = async () => (await readableModel(studio)) !== 'Edit'

  // The error's text is tested first, so Studio's mode is asked for only when the script could not
  // be found or reached. Any other error gets the path hint, also in Play.
  const hintFor = async (error: string): Promise<string> =>
    /not found|not reachable/i.test(error) && (await areSavedScriptsHidden()) ? PLAY_HINT : PATH_HINT

  /** While the game runs, Studio searches the client's scripts alone, so the result says that others may match too. */
  const foundResult = async (text: string) =>
    textResult((await areSavedScriptsHidden()) ? `${capToolText(text)}\n\n${PLAY_HINT}` : capToolText(text))

  // Puts Studio's failure into words here, so that script_grep can show the error of the outcome
  // as it stands.
  async function grep(query: string): Promise<Outcome<{ text: string }>> {
    const reply = prefixResultPaths(await studio.call('script_grep', { query }))
    return reply.ok ? reply : refuse(studioError(reply))
  }

  // Passes no range and so asks for the full listing. The reason for a failure is dropped:
  // script_read then falls back on its first reply.
  async function readWhole(path: string): Promise<string | undefined> {
    const reply = await readScriptListing(studio, fromGame(path))
    return reply.ok ? reply.text : undefined
  }

  return {
    script_read: tool({
      description:
        'Read one script with line numbers. Find the part you need with script_grep first and pass a range; read the whole file only when you need every line. Long files are cut with a note: read the rest by range.',
      input: {
        target_file: z
          .string()
          .describe(
            '"game."-prefixed dot path, e.g. "game.ServerScriptService.MyScript". Use script_search when you are not sure of the name.',
          ),
        should_read_entire_file: z.boolean().optional().describe('Set true only when you need every line.'),
        start_line_one_indexed: optionalNonZero(wholeNumber()).describe('First line to read, 1-based.'),
        end_line_one_indexed_inclusive: optionalNonZero(wholeNumber()).describe(
          'Last line to read, 1-based, inclusive.',
        ),
      },
      async run({ target_file, ...range }) {
        const path = await findScriptPath(studio, target_file)
        const reply = await readScriptListing(studio, path, scriptReadCallArgs(range))
        // Beyond the script's end Studio returns an error or no lines; the whole script tells where that end is.
        const hasNoLines = reply.ok ? !hasLines(reply.text) : isBeyondEnd(reply)
        const whole = hasNoLines ? await readWhole(path) : undefined
        // A first reply that succeeded without lines goes on to the shaping even if the second
        // read failed.
        if (!reply.ok && whole === undefined) {
          return { ...textResult(`${studioError(reply)}\n${await hintFor(reply.error)}`), isError: true }
        }
        // The whole listing goes first, since it is read only where the first reply had no lines.
        // The empty string is there for the type checker: a failed reply without a whole listing
        // has returned above.
        return textResult(shapeScriptRead(whole ?? (reply.ok ? reply.text : ''), range))
      },
    }),

    script_search: tool({
      description:
        'Find scripts by NAME: comma or space separated keywords; a script matches when its name contains any one of them. No wildcards, at most 10 results. To search contents use script_grep.',
      input: {
        keywords: z
          .string()
          .describe('Comma or space separated keywords matched against script names, case-insensitive.'),
      },
      async run({ keywords }) {
        const reply = prefixResultPaths(await studio.call('script_search', { keywords }))
        return reply.ok ? foundResult(reply.text) : toToolResult(reply)
      },
    }),

    script_grep: tool({
      description:
        "Search every script's contents for a literal string or Luau pattern. Returns matching lines with their script path and line number, at most 50 matches. This is how to find where something is defined or referenced before opening files; to find a script by name use script_search.",
      input: { query: z.string().describe('Literal string or Luau pattern to search for across all script contents.') },
      async run({ query }) {
        // Hands over the two functions and not one result, because a single query can take several
        // searches: one for each alternative around a bar, or a second try as plain text.
        const found = await correctedScriptGrep(query, { grep, readWhole })
        return found.ok ? foundResult(found.text) : { ...textResult(found.error), isError: true }
      },
    }),
  }
}
