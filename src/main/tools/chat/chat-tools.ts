import { z } from 'zod'
import { formatTaskListAck, parseTaskListItems, TASK_LIST_MAX_ITEMS } from '../../../shared/checklist.ts'
import { parseSuggestNextStepsInput } from '../../../shared/next-steps.ts'
import { isPositiveInteger } from '../../../shared/outside-data.ts'
import {
  ASK_QUESTION_SKIP_MESSAGE,
  formatAskQuestionResult,
  parseAnswersFromInput,
  parseAskQuestionInput,
} from '../../../shared/questions.ts'
import { ASSET_PICK_MAX, ASSET_PICK_MIN, formatAssetPickResult } from '../../assets/asset-pick.ts'
import { ENTER_PLAN_MODE_TOOL_DESCRIPTION, PLAN_MODE_ON_MESSAGE } from '../../prompts/plan-messages.ts'
import { hostWritten, type ToolGroup, tool, wholeNumber } from '../tool.ts'
import type { ChatSurface } from '../tool-context.ts'
import { errorResult, LONG_RESULT_CHARS, textResult } from '../tool-result.ts'
import { formatPlanProgressAck, PLAN_STEP_STATUSES, parsePlanProgressInput } from './plan-progress.ts'
import { parseShowResultInput } from './show-result.ts'

/** Begins the result when next steps come too early. The model is to repeat the same call later. */
export const NOT_YET = 'Not yet:'

/** Some models send a list as JSON text. */
const listOrJson = <Item extends z.ZodType>(list: z.ZodArray<Item>) =>
  z.preprocess((given) => {
    if (typeof given !== 'string') return given
    try {
      return JSON.parse(given)
    } catch {
      return given
    }
  }, list)

const askQuestion = tool({
  description: [
    "Collect structured multiple-choice answers when a consequential decision is genuinely the user's, after you have researched it. Prefer reading the place to asking.",
    '- Not for help, for approval of finished work, or for a generic where-to-start menu.',
    '- Never to shrink a scope the user already named.',
    '- For a vague one-line request it is optional; then put a recommended playable loop first.',
    '- At least two options per question, the recommended one first and marked "(Recommended)". Set allow_multiple when several can apply.',
    '- The window always adds Other and Skip: add neither.',
  ].join('\n'),
  maxResultChars: LONG_RESULT_CHARS,
  input: {
    title: z.string().optional().describe("The form's title."),
    questions: z
      .array(
        z.object({
          id: z.string(),
          prompt: z.string().describe('The question, without its options.'),
          options: z.array(z.object({ id: z.string(), label: z.string() })).min(2),
          allow_multiple: z.boolean().optional().describe('Several options may be chosen. Default false.'),
        }),
      )
      .min(1),
    answers: hostWritten(
      z.array(
        z.object({
          questionId: z.string(),
          selectedOptionIds: z.array(z.string()),
          freeformText: z.string().optional(),
        }),
      ),
    ),
    skipped: hostWritten(z.boolean()),
  },
  run(input) {
    const answers = parseAnswersFromInput(input)
    // A model may write "skipped" itself; the user's answers count.
    if (input.skipped && !answers?.length) return textResult(ASK_QUESTION_SKIP_MESSAGE)
    const refusal = parseAskQuestionInput(input)
    if (!refusal.ok) return { ...textResult(refusal.error), isError: true }
    if (answers) return textResult(formatAskQuestionResult(answers))
    return {
      ...textResult('ask_question was allowed without answers — this is a host bug. Ask again.'),
      isError: true,
    }
  },
})

const enterPlanMode = tool({
  description: ENTER_PLAN_MODE_TOOL_DESCRIPTION,
  input: {
    reason: z
      .string()
      .max(160)
      .optional()
      .describe(
        'One short line on what is to be planned, shown to the user, e.g. "Inventory with saved slots and a shop".',
      ),
  },
  run: () => textResult(PLAN_MODE_ON_MESSAGE),
})

const assetId = () => wholeNumber().positive()

const pickAsset = tool({
  description: [
    'Let the user choose between 2 and 4 Creator Store candidates, shown as cards with thumbnails (a speaker tile for a sound).',
    'Optional. Only for an asset that defines the result and that the user will look at (a hero pet or character, a signature prop, the main vehicle or weapon, a themed set), when the top results differ visibly. For filler or a clear winner call insert_asset directly. At most once per run.',
    'When nobody answers, your recommendation is taken, so never depend on a reply. Afterwards call insert_asset with the chosen id.',
  ].join('\n'),
  input: {
    prompt: z.string().max(140).optional().describe('One line above the cards.'),
    candidates: z
      .array(
        z.object({
          asset_id: assetId().describe('From the user or from search_asset, never invented.'),
          name: z.string().optional().describe("Replaced by the asset's name in the store."),
          note: z.string().max(120).optional().describe('Why this one, in a few words.'),
        }),
      )
      .min(ASSET_PICK_MIN)
      .max(ASSET_PICK_MAX),
    recommended_asset_id: assetId().describe('One of the candidates.'),
    picked_asset_id: hostWritten(assetId()),
    picked_name: hostWritten(z.string()),
    outcome: hostWritten(z.enum(['user', 'timeout', 'skipped', 'autopilot'])),
  },
  run({ picked_asset_id: picked, picked_name, outcome = 'timeout' }) {
    return isPositiveInteger(picked)
      ? textResult(formatAssetPickResult({ assetId: picked, name: picked_name ?? `Asset ${picked}` }, outcome))
      : errorResult(
          'pick_asset was allowed without a choice: this is a host bug. Pick the best candidate yourself and call insert_asset.',
        )
  },
})

const SET_TASK_LIST_TOOL_DESCRIPTION = [
  'The working checklist for this turn, shown to the user as you go. No user Approve.',
  '',
  'Use for multi-step work (~3+ distinct steps). Skip one-liners and single-edit asks.',
  '',
  'Call with the WHOLE list every time — full replace, not append or a single tick:',
  '- content is the imperative form ("Add leaderboard script"); activeForm is the present continuous ("Adding leaderboard script"), shown live while that item is in_progress',
  '- Exactly one item in_progress at a time: mark it in_progress BEFORE starting that step, completed IMMEDIATELY after finishing it — never batch-complete at the end',
  '- Add items you discover along the way; drop ones no longer relevant',
  '- Call again with every item completed, or an empty list, to end the checklist',
  '- For user-gated multi-script plans use propose_plan instead',
].join('\n')

/** The tools that act on the chat instead of the place. */
export const chatTools = (
  chat: ChatSurface,
  { isBlenderOn, whyNoBlender }: { isBlenderOn: boolean; whyNoBlender?(): string | undefined },
): ToolGroup => ({
  ask_question: askQuestion,
  enter_plan_mode: enterPlanMode,
  pick_asset: pickAsset,

  task_list: tool({
    description: SET_TASK_LIST_TOOL_DESCRIPTION,
    input: {
      items: z
        .array(
          z.object({
            content: z.string().describe('Imperative form, e.g. "Add the leaderboard script".'),
            activeForm: z.string().describe('Present continuous, shown while the item is in progress.'),
            status: z.enum(['pending', 'in_progress', 'completed']),
          }),
        )
        .max(TASK_LIST_MAX_ITEMS)
        .describe('The WHOLE checklist — full replace every call. Empty array ends it.'),
    },
    run(input) {
      const items = parseTaskListItems(input)
      if (!items.ok) return errorResult(items.error)
      chat.onSetTaskList(items.value)
      return textResult(formatTaskListAck(items.value))
    },
  }),

  update_plan_progress: tool({
    description:
      'Mark one step of the approved plan: in_progress when you start it, done the moment it is finished, never all at the end. The checklist has its own tool, task_list.',
    input: {
      step_index: wholeNumber().min(1).describe('Number of the step, from 1.'),
      status: z.enum(PLAN_STEP_STATUSES),
      note: z.string().optional().describe('Only when blocked: by what.'),
    },
    run(input) {
      const update = parsePlanProgressInput(input, chat.getActivePlanStepCount())
      if (!update.ok) return errorResult(update.error)
      chat.onPlanProgress(update.value)
      const { stepIndex, status, note } = update.value
      return textResult(formatPlanProgressAck(stepIndex, status, note))
    },
  }),

  suggest_next_steps: tool({
    description:
      'Offer 3 to 5 concrete follow-up tasks as clickable cards. Never list or restate them in prose. Write your final message first and call this last: the turn ends as soon as the cards are shown.',
    input: {
      tasks: listOrJson(
        z
          .array(
            z.object({
              title: z.string().describe('Short primary action. No emoji, numbers or markup.'),
              description: z.string().describe('One supporting line.'),
            }),
          )
          .min(3)
          .max(5),
      ),
    },
    run(input) {
      const suggestion = parseSuggestNextStepsInput(input)
      if (!suggestion.ok) return errorResult(suggestion.error)
      const blocker = chat.nextStepsBlocker()
      if (blocker) {
        return errorResult(`${NOT_YET} ${blocker} Call suggest_next_steps again as the last thing you do.`)
      }
      const { tasks } = suggestion.value
      chat.onSuggestNextSteps(tasks)
      return textResult(`Suggested ${tasks.length} next steps as cards.`)
    },
  }),

  show_result: tool({
    description: [
      'Show a compact card with a table, colour swatches or stat rows, for answers that are naturally tabular or visual: a palette, a comparison, console or playtest numbers. Not for prose or code. Keep it small, and let your reply interpret the card instead of repeating it.',
      'Blocks:',
      '- {"type":"table","columns":["Weapon","Damage"],"rows":[["Sword","25"]]}: up to 8 columns and 50 rows',
      '- {"type":"swatches","items":[{"label":"Sand","color":"#d9b382"}]}: up to 24',
      '- {"type":"stats","items":[{"label":"Players","value":"12"}]}: up to 24',
    ].join('\n'),
    input: {
      title: z.string().optional().describe('One short line, no markup.'),
      blocks: listOrJson(z.array(z.looseObject({})).min(1).max(6)),
    },
    run(input) {
      const card = parseShowResultInput(input)
      if (!card.ok) return errorResult(card.error)
      chat.onShowResult(card.value)
      const count = card.value.blocks.length
      return textResult(`Showed ${count} result block${count === 1 ? '' : 's'} as a card.`)
    },
  }),

  offer_action: tool({
    description: [
      'Show a small card with one button, at most once per topic. Say no more about it than the user needs.',
      '- "new_chat": the chat is long or stale, and a fresh one would answer faster and use less of the user\'s plan. The user picks Continue here or New chat.',
      '- "enable_3d": the user asked for a custom model, texture or effect, and you have no blender_run_python yet; the card turns 3D modelling on.',
    ].join('\n'),
    input: { action: z.enum(['new_chat', 'enable_3d']) },
    run({ action }) {
      if (action === 'enable_3d' && isBlenderOn) {
        return errorResult('3D modeling is already on; use the 3D tools directly.')
      }
      const obstacle = action === 'enable_3d' && whyNoBlender?.()
      if (obstacle) {
        return errorResult(
          `3D modeling cannot be turned on here: ${obstacle} No card was shown. Build with what you have, and tell the user what that leaves out.`,
        )
      }
      chat.onOfferAction(action)
      return textResult('Showed the card.')
    },
  }),
})
