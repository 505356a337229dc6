import { execSync } from 'node:child_process'
import { join } from 'node:path'

/** The end-to-end tests drive what users run, built from the code as it is now. */
export default function buildApplication() {
  execSync('npm run -s build', { cwd: join(import.meta.dirname, '..'), stdio: 'inherit' })
}
