import { expect, test } from 'vitest'
import { compareSemver, satisfiesMinimum } from './semver.ts'

test('versions in rising order', () => {
  const rising = [
    '1.0.0-alpha',
    '1.0.0-alpha.1',
    '1.0.0-alpha.beta',
    '1.0.0-beta.2',
    '1.0.0-beta.11',
    '1.0.0-rc.1',
    '1.0.0',
    '1.2',
    ' 1.2.1+build ',
    '1.10.0',
    '2',
  ]
  for (const [index, version] of rising.entries()) {
    for (const [otherIndex, other] of rising.entries()) {
      expect([version, other, compareSemver(version, other)]).toEqual([version, other, Math.sign(index - otherIndex)])
    }
  }
  expect(compareSemver('1.2', '1.2.0+build')).toBe(0)
})

test.each(['', 'v1.2.3', '1.2.3+', '1.2.3-', '1.2.3-a..b', '1.2.3.4', '9007199254740993', 7])(
  '%j is no version',
  (text) => {
    expect(compareSemver(text, '1.0.0')).toBeNull()
    expect(satisfiesMinimum('1.0.0', text)).toBe(false)
  },
)
