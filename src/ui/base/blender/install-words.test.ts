/*
 * Checks the wording and rounding of the installation texts, mostly by varying one base download
 * in a single field or two.
 */
import { expect, test } from 'vitest'
import type { BlenderInstallState } from '../../../shared/blender.ts'
import { describeBlenderInstall, formatBytes, formatEta } from './install-words.ts'

const MB = 1e6
const downloading: BlenderInstallState = {
  state: 'downloading',
  received: 50 * MB,
  total: 200 * MB,
  version: '5',
  bytesPerSec: 2.5 * MB,
  etaSec: 60,
  resumed: false,
  attempt: 1,
  retrying: false,
}
/**
 * 996 of 1000 bytes would round to 100%, so this row reaches the cap of 99 for an unfinished
 * download.
 */
const partly: BlenderInstallState = { state: 'not-installed', bytes: 1000, version: '5', partialBytes: 996 }

test.each<[string, BlenderInstallState, string]>([
  ['a download', downloading, '25% · 3 MB/s · about 60 s left'],
  ['one without speed', { ...downloading, bytesPerSec: 0, etaSec: null }, '25%'],
  ['one of unknown size', { ...downloading, total: 0, bytesPerSec: 0, etaSec: null }, '0%'],
  ['one that lost its connection', { ...downloading, retrying: true }, 'Disconnected...'],
  ['one that was almost whole', partly, '99% already downloaded.'],
])('the text for %s', (_, install, detail) => {
  expect(describeBlenderInstall(install)?.detail).toBe(detail)
})

test('sizes and times are round figures', () => {
  // The middle value is one byte short of the GB limit and rounds up to 1000 MB.
  expect([0, 999_999_999, 1.25e9].map(formatBytes)).toEqual(['1 MB', '1000 MB', '1.3 GB'])
  // 88 / 5 rounds to 18 steps, hence 90 s, while 90 itself already counts in minutes: 1.5 becomes
  // 2.
  expect([4, 88, 90].map(formatEta)).toEqual(['a few seconds left', 'about 90 s left', 'about 2 min left'])
})
