import '../../base/fonts.ts'
import '../../base/tokens.css'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { runModeState } from '../../base/run-mode.ts'
import { ActionReview, DiffReview, ExecuteReview } from './change-reviews.tsx'

const nothing = () => {}
const answering = {
  disabled: false,
  permissionState: runModeState('ask'),
  onPermissionChange: nothing,
  onApprove: nothing,
  onReject: nothing,
}

test('the user can see all code before approving it', async () => {
  const code = `print("tidy")${' '.repeat(300)}workspace:ClearAllChildren()\n-- \u202E)(yortseD:emag\n-- Tidy.\rgame:Shutdown()`
  await render(
    <ExecuteReview
      review={{ kind: 'execute', permission: 'execute', toolName: '', description: ' ', code }}
      {...answering}
    />,
  )
  await expect.element(page.getByText('Run Luau code')).toBeVisible()
  const pane = page.getByRole('region', { name: 'Code', exact: true }).element()
  expect(pane.scrollWidth).toBe(pane.clientWidth)
  expect(pane.textContent).toContain('workspace:ClearAllChildren()')
  expect(pane.textContent).toContain('[U+202E]')
  expect(pane.textContent).toContain('-- Tidy.\ngame:Shutdown()')
})

test('Python cannot pass for the end of a comment either', async () => {
  const detail = 'size = 2  # In metres.\rimport os\n\f  os.remove("a\u200F")'
  const review = {
    kind: 'action',
    permission: 'execute',
    toolName: '',
    title: 'Run Python in Blender',
    detail,
  } as const
  await render(<ActionReview review={review} {...answering} />)
  const pane = page.getByRole('region', { name: 'Details' }).element()
  expect(pane.textContent).toBe('size = 2  # In metres.\nimport os\n[U+000C]  os.remove("a[U+200F]")')
})

test('a script cannot pass for another one by how its name is read', async () => {
  const targetFile = 'game.Workspace.\u202Eniam'
  const edit = { targetFile, isCreate: false, edits: [], oldSource: '', newSource: 'a', diff: '' }
  await render(<DiffReview review={{ kind: 'edit', permission: 'edit', toolName: '', ...edit }} {...answering} />)
  await expect.element(page.getByText('[U+202E]niam')).toBeVisible()
})

test.each([800, 360])('a path that is too long for its line goes on below, whole, in %i pixels', async (width) => {
  await page.viewport(width, 600)
  onTestFinished(() => page.viewport(1280, 800))
  const targetFile = `game.ReplicatedStorage.${'SharedModules.'.repeat(6)}BackpackInterface.ItemSlotRenderer`
  const edit = { targetFile, isCreate: true, edits: [], oldSource: '', newSource: 'a', diff: '' }
  await render(<DiffReview review={{ kind: 'edit', permission: 'edit', toolName: '', ...edit }} {...answering} />)
  const name = page.getByText('ItemSlotRenderer', { exact: true }).element()
  const path = name.parentElement as HTMLElement
  expect(path.textContent).toBe(targetFile)
  expect(path.scrollWidth).toBe(path.clientWidth)
  // Its lines take the whole width, and the last one holds the script's name.
  const folders = path.firstElementChild as HTMLElement
  const lines = folders.getClientRects()
  expect(lines.length).toBeGreaterThan(1)
  expect(lines[0]?.width).toBeGreaterThan(path.clientWidth * 0.9)
  expect(name.getBoundingClientRect().bottom).toBeCloseTo(path.getBoundingClientRect().bottom, 0)
})

test('a script that would take seconds to colour is shown whole and plain', async () => {
  const create = (targetFile: string, newSource: string) => {
    const edit = { targetFile, isCreate: true, edits: [], oldSource: '', newSource, diff: '' }
    return <DiffReview review={{ kind: 'edit', permission: 'edit', toolName: '', ...edit }} {...answering} />
  }
  await render(
    <>
      {create('Long', 'local long = 1\n'.repeat(3000))}
      {create('Short', 'local short = 1')}
    </>,
  )
  const [long, short] = page.getByRole('region', { name: 'Code', exact: true }).elements()
  const coloured = '[style*="--shiki"]'
  // The colours of the long one would come first.
  await expect.poll(() => short?.querySelector(coloured)).toBeTruthy()
  expect(long?.querySelector(coloured)).toBeNull()
  expect(long?.textContent.match(/local long/g)).toHaveLength(3000)
})

test('a comment that ends in unchanged lines does not make the code behind them look like one', async () => {
  const source = (value: number) =>
    [
      `open = ${value}`,
      '--[[ How it',
      ...Array(12).fill('is done. '),
      ']]',
      ...Array(4).fill(''),
      `shut = ${value}`,
    ].join('\n')
  const edit = { targetFile: 'Door', isCreate: false, edits: [], diff: '', oldSource: source(1), newSource: source(2) }
  await render(<DiffReview review={{ kind: 'edit', permission: 'edit', toolName: '', ...edit }} {...answering} />)
  await expect.element(page.getByText('unchanged lines')).toBeVisible()
  const colours = (code: string) => {
    const line = [...document.querySelectorAll('[data-kind="add"]')].find(({ textContent }) =>
      textContent.includes(code),
    )
    return [...(line?.querySelectorAll('[style]') ?? [])].map((token) => getComputedStyle(token).color)
  }
  await expect.poll(() => colours('open')).not.toEqual([])
  await expect.poll(() => colours('shut')).toEqual(colours('open'))
})
