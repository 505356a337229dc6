import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { createReleases, UPDATE_HOST } from '../../../../stand-ins/backend/releases.ts'
import { tarGz } from '../../../../stand-ins/backend/tar.ts'
import { startService } from '../../../../stand-ins/web/service.ts'

export const pageArchive = (text: string) => tarGz([{ name: 'index.html', content: text }])

export function tempFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-updates-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/** The update host on loopback. `fetchImpl` reaches it under its https name. */
export async function startUpdateHost() {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const releases = createReleases()
  const { url, requests, script, stop } = await startService(releases.answer)
  onTestFinished(stop)
  const realFetch = fetch
  const fetchImpl: typeof fetch = (address, options) =>
    realFetch(String(address).replace(`https://${UPDATE_HOST}`, url), options)
  return { ...releases, url, script, fetchImpl, paths: () => requests.map(({ path }) => path) }
}
