import { expect, test } from 'vitest'
import { row } from '../../testing/log-rows-fixture.ts'
import { planSessionAfterRemoval } from './session.ts'

test('the session goes on from the last run that stays', () => {
  const log = [row('user', 'a', { runId: 'r1', chainUuid: 'c1' }), row('assistant'), row('user', 'b', { runId: 'r2' })]
  expect(planSessionAfterRemoval(log, 2)).toEqual({ keepSession: true, resumeAt: 'c1' })
  // A crash has cut the second one off.
  expect(planSessionAfterRemoval(log, 3)).toEqual({ keepSession: true, resumeAt: 'c1' })
  expect(planSessionAfterRemoval(log, 0)).toEqual({ keepSession: false })

  const compacted = log.toSpliced(2, 0, row('compaction', 'manual', { runId: 'rc', chainUuid: 'cc' }))
  expect(planSessionAfterRemoval(compacted, 3)).toEqual({ keepSession: true, resumeAt: 'cc' })
})
