import { expect, test } from 'vitest'
import { createColumns } from './columns.ts'

test('the rail opens on what there is, wide enough to be read', () => {
  const columns = createColumns()
  const rail = () => {
    const { railOpen, railTab, railWidth } = columns.store.get()
    return railOpen ? `${railTab} ${railWidth}` : 'closed'
  }
  columns.setRailWidth(300)
  columns.toggleRail()
  expect(rail()).toBe('subagents 300')
  columns.toggleRail()
  expect(rail()).toBe('closed')

  columns.plansChanged(true)
  columns.toggleRail()
  expect(rail()).toBe('plan 480')
  columns.setRailTab('subagents')
  columns.plansChanged(false)
  expect(rail()).toBe('subagents 480')
  columns.plansChanged(true)
  columns.showPlans()
  columns.plansChanged(false)
  expect(rail()).toBe('closed')

  columns.setRailWidth(300)
  columns.showSubagent('call-1')
  expect(rail()).toBe('subagents 480')
  expect(columns.store.get().openDelegateRequest).toMatchObject({ id: 'call-1' })
})
