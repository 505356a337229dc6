import { expect, test } from 'vitest'
import { formatGameTree, gameTreeNodes, isTruncated } from './game-tree.ts'
import { normalize } from './result.ts'

const nodes = [
  { fullPath: 'game', name: 'game', className: 'DataModel' },
  {
    fullPath: 'Workspace.Map',
    name: 'Map',
    className: 'Model',
    unexploredChildCount: 3,
    childCount: 5,
    childSummary: {},
  },
  { fullPath: 'CoreGui.Menu', name: 'Menu', className: 'ScreenGui' },
]

test.each([
  [
    { scoped: false, limit: 9, truncated: false },
    'game.Workspace.Map (Model) +3 children childCount=5\n1 engine-internal instances omitted; pass path to look inside one.',
  ],
  [
    { scoped: true, limit: 1, truncated: false },
    'game.Workspace.Map (Model) +3 children childCount=5\nResults truncated: narrow with path, keywords or instance_type, or raise head_limit.',
  ],
])('the listing with %j', (options, listing) => {
  expect(formatGameTree(nodes, options)).toBe(listing)
})

test('a listing without lines says why', () => {
  const options = { scoped: false, limit: 9, truncated: false }
  expect(formatGameTree([], options)).toBe('No instances matched.')
  expect(formatGameTree(nodes.slice(2), options)).toMatch(/^No content instances matched\.\n1 engine-internal/)
})

test.each([
  ['in a name', 100, 1],
  ['between two fields', 187, 2],
  ['nowhere', undefined, 3],
])('of a list that Studio cut %s the whole entries are read', (_, end, count) => {
  const list = ['Door', 'A "}]" name', 'Roof'].map((name) => ({
    fullPath: `Workspace.${name}`,
    name,
    className: 'Part',
  }))
  const reply = normalize({ content: [{ type: 'text', text: JSON.stringify(list).slice(0, end) }] })
  expect([gameTreeNodes(reply), isTruncated(reply)]).toEqual([list.slice(0, count), end !== undefined])
})
