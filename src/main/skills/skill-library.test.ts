import { expect, test } from 'vitest'
import { listSkills } from './skill-catalogue.ts'
import { createSkillLibrary } from './skill-library.ts'

const library = createSkillLibrary({
  skill: (name) => `# ${name}`,
  layout: (slug, theme) => `${slug} for ${theme ?? 'any look'}`,
})
const plain = (...names: string[]) => names.map((name) => ({ name, text: `# ${name}` }))
const themed = (name: string, layout: string) => ({
  name,
  layout,
  text: `# ${name}\n\n---\n\n${layout} for ${name}`,
})
const UI = plain('creating-ui', 'ui-pipeline')

test.each<[string, object, object[] | RegExp]>([
  ['playtesting', { icons: false }, plain('playtesting')],
  ['blender', {}, plain('blender')],
  ['ui-theme-sim', { layout: 'shop-grid', icons: true }, [themed('ui-theme-rounded', 'shop-grid')]],
  ['ui-create', {}, UI],
  ['ui-create', { theme: 'ui-theme-sim' }, [...UI, ...plain('ui-theme-rounded')]],
  ['ui-create', { theme: 'ui-theme-studs', layout: 'shop-grid' }, [...UI, themed('ui-theme-studs', 'shop-grid')]],
  [
    'ui-create',
    { layout: 'shop-grid', icons: true },
    [...UI, { name: 'layout', layout: 'shop-grid', text: 'shop-grid for any look' }, ...plain('icons-and-images')],
  ],
  ['ui-create', { layout: '' }, /^Unknown layout "". Valid layout slugs: shop-grid, centered-dialog, .*reel-roll\.$/],
  ['ui-create', { theme: 'dark', layout: 'Shop' }, /^ui-create theme must be ui-theme-studs or ui-theme-rounded/],
  ['playtesting', { icons: true }, /^theme\/icons are only valid with name "ui-create"/],
  ['playtesting', { layout: 'shop-grid' }, /^"playtesting" does not take a layout/],
  [
    'toString',
    {},
    /^Unknown skill "toString". Valid skills:\nAvailable skills \(activate_skill name\):\n- creating-ui: /,
  ],
])('%s with %j', (name, options, expected) => {
  const activation = library.activate(name, options)
  if (expected instanceof RegExp) expect(activation).toEqual({ ok: false, error: expect.stringMatching(expected) })
  else expect(activation).toEqual({ ok: true, parts: expected })
})

test('Blender is listed only where it can be used', () => {
  const namesIn = (text: string) => [...text.matchAll(/^- ([\w-]+): /gm)].map(([, name]) => name)
  expect(namesIn(listSkills())).toHaveLength(22)
  expect(namesIn(listSkills())).not.toContain('blender')
  expect(namesIn(listSkills({ blender: true })).slice(-2)).toEqual(['ui-create', 'blender'])
})
