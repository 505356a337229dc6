import { execFile } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'

const root = join(import.meta.dirname, '..')
const picture = join(root, 'dist/first-message.png')

test('a machine without a display sees a whole first message and gets a picture of it', async () => {
  rmSync(picture, { force: true })
  const script = ['--import', 'tsx', 'scripts/first-message.ts']
  const { stdout } = await promisify(execFile)(process.execPath, script, { cwd: root })
  expect(stdout).toMatch(
    /You: .+\nOrvane: .+\n {2}game_tree [\s\S]+\n {2}edit_script [\s\S]+\nOrvane: That is how a turn goes/,
  )
  expect(stdout.match(/That is how a turn goes/g)).toHaveLength(1)
  expect(readFileSync(picture).subarray(1, 4).toString()).toBe('PNG')
})
