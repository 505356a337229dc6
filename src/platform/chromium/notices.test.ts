import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { createNotices } from './notices.ts'

afterEach(() => vi.unstubAllEnvs())

// The stand-in for macOS's program is a shell script.
test.skipIf(process.platform === 'win32')(
  'a title that looks like a piece of script is shown and not run',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'orvane-notices-'))
    // Takes its options as the system's program does.
    const program = `#!/bin/sh
cd "${folder}"
while getopts e:il:s: option; do echo "$OPTARG" >> run; done
shift $((OPTIND - 1))
echo "$@" > shown
echo clicked
`
    writeFileSync(join(folder, 'osascript'), program, { mode: 0o755 })
    vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)

    const notice = { title: '-edo shell script "rm -r ~"', body: 'Agent needs your input' }
    await new Promise<void>((onClick) => createNotices('darwin').show({ ...notice, onClick }))
    expect(readFileSync(join(folder, 'run'), 'utf8')).not.toContain('shell')
    expect(readFileSync(join(folder, 'shown'), 'utf8')).toBe(`${notice.title} ${notice.body}\n`)
  },
)
