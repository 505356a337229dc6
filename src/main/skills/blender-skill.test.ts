import { afterAll, expect, test } from 'vitest'
import { blenderPath, openBlender } from '../blender/blender-fixture.ts'
import { BLENDER_VERSION } from '../blender/release.ts'
import { readSkillTexts } from './skill-library.ts'

const text = readSkillTexts().skill('blender')
const blender = openBlender()
afterAll(blender.close)

test('the Blender skill names the version that Orvane installs', () => {
  expect(text).toContain(`This is Blender ${BLENDER_VERSION.replace(/\.\d+$/, '')},`)
})

test.skipIf(!blenderPath)('the Blender skill gives the true signatures, and its sketches run', async () => {
  const signatures = [
    ...text.matchAll(/(?<=^- |\) and |^)([a-z_]+)\(((?:name|obj|\*objects|u|t), .*?)\)(?=:| and | draws)/gm),
  ]
  expect(signatures.length).toBeGreaterThan(20)
  const compared = await blender.evaluate(`import inspect
parameters = lambda fn: [(p.name.lstrip("*"), p.default) for p in inspect.signature(fn).parameters.values()]
result = []
${signatures
  .map(
    ([, name, given]) => `told = parameters(lambda ${given}: 0)
if parameters(${name})[:len(told)] != told: result.append("${name}" + str(inspect.signature(${name})))`,
  )
  .join('\n')}`)
  expect(compared).toEqual([])

  const sketches = text.match(/(?<=^```python\n)[\s\S]+?(?=^```$)/gm) ?? []
  expect(await blender.evaluate(`${sketches.join('\n')}\nresult = sorted(bpy.data.objects.keys())`)).toEqual([
    'Awning',
    'Barrel',
    'Figure',
    'Hoops',
    'Rock',
    'Vase',
  ])
})
