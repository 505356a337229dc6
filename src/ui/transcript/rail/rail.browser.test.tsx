import '../../base/fonts.ts'
import '../../base/tokens.css'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { TooltipProvider } from '../../controls/tooltip.tsx'
import { call, result, row } from '../../testing/log-rows-fixture.ts'
import type { PlanListItem } from '../cards/plan-list.ts'
import { SUBAGENTS_LIST_REQUEST } from '../subagents/delegations.ts'
import { MermaidBlock } from './mermaid-block.tsx'
import { RightRailPanel } from './right-rail-panel.tsx'

type RailProps = Parameters<typeof RightRailPanel>[0]
const nothing = () => {}
const rail = (props: Partial<RailProps>) => (
  <TooltipProvider>
    <RightRailPanel
      tab="plan"
      plans={[]}
      disabled={false}
      theme="dark"
      onBuild={nothing}
      onMention={nothing}
      log={[]}
      busy
      onStop={nothing}
      openDelegateRequest={null}
      {...props}
    />
  </TooltipProvider>
)

const plan = (id: string, status: PlanListItem['status'] = 'approved'): PlanListItem => ({
  id,
  summary: `Plan ${id}`,
  description: '',
  body: '',
  steps: ['First', 'Second'],
  statuses: ['done', 'pending'],
  status,
  createdAt: 0,
})
const heading = (name: string) => page.getByRole('heading', { name })

test('the plan that waits is shown, and stays open once it is built', async () => {
  const screen = await render(rail({ plans: [plan('b'), plan('a')] }))
  await expect.element(page.getByRole('button', { name: 'Plan b Built' })).toBeVisible()
  await screen.rerender(rail({ plans: [plan('c', 'pending'), plan('b', 'pending'), plan('a')] }))
  await expect.element(heading('Plan c')).toBeVisible()
  expect(page.getByRole('img', { name: 'Done' }).query()).toBeNull()
  await expect.element(page.getByRole('button', { name: 'Build' })).toBeVisible()
  await screen.rerender(rail({ plans: [plan('c', 'pending'), plan('b', 'pending')], onBuild: undefined }))
  expect(page.getByRole('button', { name: 'Build' }).query()).toBeNull()

  await page.getByRole('button', { name: 'Back to plans' }).click()
  await page.getByRole('button', { name: 'Plan b Pending' }).click()
  expect(page.getByRole('button', { name: 'Build' }).query()).toBeNull()
  await screen.rerender(rail({ plans: [plan('c'), plan('b'), plan('a')] }))
  await expect.element(heading('Plan b')).toBeVisible()
  await expect.element(page.getByRole('img', { name: 'Done' })).toBeVisible()

  await screen.rerender(rail({ plans: [plan('a')] }))
  await expect.element(heading('Plan a')).toBeVisible()
  expect(page.getByRole('button', { name: 'Back to plans' }).query()).toBeNull()
  await screen.rerender(rail({}))
  await expect.element(page.getByRole('region', { name: 'Subagents' })).toHaveTextContent('None yet')
})

test('the keyboard keeps its place between the list and a plan', async () => {
  await render(rail({ plans: [plan('b'), plan('a')] }))
  page.getByRole('button', { name: 'Plan a Built' }).element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('button', { name: 'Back to plans' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('button', { name: 'Plan b Built' })).toHaveFocus()
})

test('a subagent is opened, asked for anew and stopped', async () => {
  const onStop = vi.fn()
  const done = call('Agent', { description: 'map the doors', prompt: 'Count the doors.' })
  const atWork = call('Agent', { description: 'build the lock' })
  const inside = { parentToolUseId: done.toolUseId }
  const log = [
    row('user'),
    done,
    call('activate_skill', { name: 'doors' }, inside),
    call('game_tree', { path: 'Lobby' }, inside),
    result('Fourteen.', { toolUseId: done.toolUseId }),
    atWork,
  ]
  const ask = (id: string, nonce: number) => rail({ log, onStop, openDelegateRequest: { id, nonce } })
  const screen = await render(ask(done.id, 1))
  await expect.element(page.getByText('Count the doors.')).toBeVisible()
  await expect.element(page.getByText('Fourteen.')).toBeVisible()
  await expect.element(page.getByText('Explored')).toBeVisible()
  expect(page.getByText('Loaded').query()).toBeNull()
  await page.getByRole('button', { name: 'Back to subagents' }).click()

  await page.getByRole('button', { name: 'Stop' }).click()
  expect(onStop).toHaveBeenCalledWith(atWork.toolUseId)
  await expect.element(heading('Subagents')).toBeVisible()
  await screen.rerender(ask(done.id, 2))
  await expect.element(heading('Map the doors')).toBeVisible()
  await screen.rerender(ask(SUBAGENTS_LIST_REQUEST, 3))
  await expect.element(heading('Subagents')).toBeVisible()
})

const diagram = () => document.querySelector('svg[id^="plan-mermaid-"]')

test('a diagram that cannot be drawn shows its source until that is mended', async () => {
  const broken = 'flowchart LR\n  A --'
  const screen = await render(<MermaidBlock body={broken} theme="dark" />)
  expect(page.getByRole('status', { name: 'Rendering diagram' }).element()).toBeVisible()
  await expect.element(page.getByText('A --')).toBeVisible()
  await screen.rerender(<MermaidBlock body={broken} theme="light" />)
  await expect.element(page.getByText('A --')).toBeVisible()
  await screen.rerender(<MermaidBlock body={'flowchart LR\n  A[Hinge] --> B'} theme="light" />)
  await expect.poll(() => diagram()?.textContent).toContain('Hinge')
  expect(document.body.textContent).not.toContain('Error')
})

test('a diagram runs nothing, loads nothing and leads only out of the window', async () => {
  const hostile = `%%{init: {"securityLevel": "loose", "themeCSS": "body { display: none }"}}%%
flowchart LR
  A["<img src=x onerror=document.title='hacked'><script>document.title='hacked'</script>"] --> B
  C@{ img: "https://outside.example/seen.png", label: "Seen", w: 60, h: 60 } --> B
  style B position:fixed
  click A href "javascript:document.title='hacked'"
  click B href "https://outside.example/" _self`
  await render(<MermaidBlock body={hostile} theme="dark" />)
  await expect.poll(diagram).not.toBeNull()
  expect(diagram()?.querySelectorAll('img, image, script, style, foreignObject')).toHaveLength(0)
  const links = [...(diagram()?.querySelectorAll('a') ?? [])]
  expect(links.map((link) => [link.getAttribute('href'), link.getAttribute('target')])).toEqual([
    ['https://outside.example/', '_blank'],
  ])
  expect(document.title).not.toBe('hacked')
  expect(getComputedStyle(document.body).display).toBe('block')
})
