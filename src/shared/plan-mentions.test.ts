import { expect, test } from 'vitest'
import { extractPlanMentions, serializePlanMentions } from './plan-mentions.ts'

test('mentions come back as they were written, whatever the titles hold', () => {
  const mentions = [
    { id: 'p1', title: 'Tom & "Jerry" <3' },
    { id: 'p2', title: 'Escape &lt; and &amp;quot;' },
  ]
  const tags = serializePlanMentions(mentions)
  expect(tags.split('\n')).toHaveLength(2)
  expect(extractPlanMentions(`Build these\n\n${tags}`)).toEqual({ clean: 'Build these', mentions })
  expect(extractPlanMentions(tags).clean).toBe('')
})

test('a tag of another form is text', () => {
  const text = '<plan_ref title="Door" id="p1"/>'
  expect(extractPlanMentions(text)).toEqual({ clean: text, mentions: [] })
})
