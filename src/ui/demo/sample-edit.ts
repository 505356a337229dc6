/*
 * Holds one ready-made edit of a Luau script in several forms: the tool input, a short and a long
 * result, line counts and a review record. They share the same target and the same two sources,
 * but the long result and the counts are typed by hand, so a change to either source has to be
 * carried into them as well.
 */
import type { ReviewRecord } from '../../shared/reviews.ts'
import { STUDIO_TOOL_NAMES } from '../../shared/tool-names.ts'

const TARGET = 'game.ServerScriptService.WaveManager'

export const SAMPLE_OLD = `function WaveManager.reset()
	state.waveIndex = 0
	state.timer = 0
	WaveChanged:FireAllClients(state.waveIndex)
end`

/**
 * Differs from SAMPLE_OLD in two lines, hence the two removed and two added lines in the result
 * and in diffStat.
 */
export const SAMPLE_NEW = `function WaveManager.reset()
	state.waveIndex = 1
	state.timer = WaveConfig.StartDelay
	WaveChanged:FireAllClients(state.waveIndex)
end`

/** The script edit of the mock runs and the seeded chats: it fixes the wave reset. */
export const sampleEdit = {
  name: STUDIO_TOOL_NAMES.editScript,
  input: { target_file: TARGET, edits: [{ old_string: SAMPLE_OLD, new_string: SAMPLE_NEW }] },
  shortResult: `Applied 1 edit to ${TARGET}`,
  result: [
    `Applied 1 edit to ${TARGET}:`,
    '',
    `--- ${TARGET}`,
    '@@',
    '-\tstate.waveIndex = 0',
    '-\tstate.timer = 0',
    '+\tstate.waveIndex = 1',
    '+\tstate.timer = WaveConfig.StartDelay',
  ].join('\n'),
  diffStat: { targetFile: TARGET, added: 2, removed: 2, editCount: 1 },
  review: {
    kind: 'edit',
    permission: 'edit',
    toolName: STUDIO_TOOL_NAMES.editScript,
    targetFile: 'ServerScriptService/WaveManager',
    isCreate: false,
    edits: [{ oldString: SAMPLE_OLD, newString: SAMPLE_NEW }],
    oldSource: SAMPLE_OLD,
    newSource: SAMPLE_NEW,
    diff: '',
  } satisfies ReviewRecord,
}
