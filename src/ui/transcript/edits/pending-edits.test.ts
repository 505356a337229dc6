import { expect, test } from 'vitest'
import { row } from '../../testing/log-rows-fixture.ts'
import type { LogEntry } from '../log-entry.ts'
import { collectPendingEditPeeks, groupEditPeeks } from './pending-edits.ts'

const FILE = 'game.ServerScriptService.Door'
const STAT = { targetFile: FILE, added: 2, removed: 1, editCount: 1 }

const call = (toolUseId?: string, toolInput = {}) => row('tool-call', 'edit_script', { toolUseId, toolInput })
const result = (text: string, fields: Partial<LogEntry> = {}) =>
  row('tool-result', text, { toolUseId: 'a', createdAt: 10, ...fields })

test.each<[string, LogEntry[], number]>([
  ['was applied', [call('a'), result('Applied 1 edit', { diffStat: STAT })], 1],
  ['is kept', [call('a'), result('Applied 1 edit', { diffStat: STAT, createdAt: 5 })], 0],
  ['failed', [call('a'), result('No such script', { diffStat: STAT, toolError: true })], 0],
  ['was rejected', [call('a'), result('Rejected by user: slower', { diffStat: STAT })], 0],
  ['was cut off', [call('a'), result('Run stopped', { diffStat: STAT })], 0],
  ['has no answer yet', [call('a')], 0],
  ['tells nothing of what it changed', [call('a'), result('Applied 1 edit to game.Door (+1/-1, ~2 diff lines).')], 0],
  [
    'is answered behind a picture',
    [call(), row('ui-screenshot'), result('Ok', { toolUseId: undefined, diffStat: STAT })],
    1,
  ],
  ['is another tool', [row('tool-call', 'glob', { toolUseId: 'a' }), result('Ok', { diffStat: STAT })], 0],
])('an edit that %s', (_, rows, count) => {
  const log = [row('user', 'go'), row('user', 'and red', { midRun: true }), ...rows]
  const edits = collectPendingEditPeeks(log, 5)
  expect(edits).toHaveLength(count)
  // It belongs to the message that began the run.
  if (count > 0) expect(edits).toMatchObject([{ file: FILE, added: 2, removed: 1, userIdx: 0 }])
})

test('edits are summed up by script', () => {
  const edit = (id: string, file?: string) => ({ id, file, peek: '', added: 2, removed: 1, createdAt: 1, userIdx: 0 })
  expect(groupEditPeeks([edit('a', FILE), edit('b'), edit('c', FILE)])).toMatchObject([
    { name: 'Door', added: 4, removed: 2, items: [{ id: 'a' }, { id: 'c' }] },
    { name: 'Script', added: 2, removed: 1 },
  ])
})
