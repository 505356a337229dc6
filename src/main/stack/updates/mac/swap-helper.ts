import { spawn } from 'node:child_process'
import { closeSync, openSync } from 'node:fs'
import { join } from 'node:path'
import { replaceFileSync } from '../../../stores/small-files.ts'

export const ROLLED_BACK_FILE = 'rolled-back-version'
const SCRIPT_FILE = 'orvane-swap.sh'
const LOG_FILE = 'orvane-swap.log'
const SWAP_SETTLE_SECONDS = 30

/** Paths reach the script as arguments only. Its programs are found on the PATH that `launchArmedSwap` fixes. */
const SWAP_SCRIPT = `#!/bin/sh
# Written by Orvane to install an update after it has quit. Safe to delete.
pid=$1 target=$2 staged=$3 relaunch=$4 settle=$5
old="$target.old"
failed="$target.failed"

log() { echo "[orvane-swap] $(date +%Y-%m-%dT%H:%M:%S) $1"; }
open_target() { open "$target" || log "open failed"; }
relaunch() { [ "$relaunch" != 1 ] || open_target; }
# Onto a folder that exists, mv would move the bundle into it.
move() { [ ! -e "$2" ] && mv "$1" "$2"; }
is_running() {
  ps -axww -o comm= | (
    while IFS= read -r program; do
      case $program in "$target/Contents/MacOS/"*) exit 0 ;; esac
    done
    exit 1
  )
}

case $pid in '' | *[!0-9]*) log "bad pid"; exit 2 ;; esac
case $settle in '' | *[!0-9]*) log "bad settle"; exit 2 ;; esac
[ -d "$staged" ] && [ -d "$target" ] || { log "missing bundle"; exit 2; }

tests=0
while kill -0 "$pid" 2>/dev/null; do
  tests=$((tests + 1))
  [ "$tests" -le 240 ] || { log "app did not exit; update skipped"; exit 3; }
  sleep 0.5
done

trap '[ -d "$old" ] && move "$old" "$target"; log "interrupted by a signal"; exit 7' HUP INT TERM

rm -rf "$old" "$failed"
if ! move "$target" "$old"; then
  log "could not move the old app aside"
  relaunch
  exit 4
fi
if ! move "$staged" "$target"; then
  log "could not move the new app in; restoring"
  move "$old" "$target" || log "restore failed"
  relaunch
  exit 5
fi
xattr -dr com.apple.quarantine "$target" 2>/dev/null
log "swapped"

if [ "$relaunch" != 1 ]; then
  rm -rf "$old"
  exit 0
fi

open_target
sleep "$settle"
if is_running; then
  rm -rf "$old"
  log "new app is up"
  exit 0
fi

log "new app is not running; rolling back"
plutil -extract CFBundleShortVersionString raw -o - "$target/Contents/Info.plist" >"$(dirname "$0")/${ROLLED_BACK_FILE}"
move "$target" "$failed" && move "$old" "$target" && rm -rf "$failed"
open_target
exit 6
`

export interface SwapPlan {
  /** The bundle that is running. */
  target: string
  staged: string
  updatesDir: string
}

/** One for the process: the swap outlives the service stack, which is disposed before the quit ends. */
let armed: SwapPlan | undefined

export function writeSwapHelper(updatesDir: string): string {
  const script = join(updatesDir, SCRIPT_FILE)
  replaceFileSync(script, SWAP_SCRIPT, { mode: 0o700 })
  return script
}

export function armSwap(plan: SwapPlan): void {
  writeSwapHelper(plan.updatesDir)
  armed = plan
}

const swapHelperArgs = ({ target, staged }: SwapPlan) =>
  [process.pid, target, staged, 1, SWAP_SETTLE_SECONDS].map(String)

/** The last step of a quit. The script waits for this process to end and then goes on alone. */
export function launchArmedSwap(spawnImpl = spawn): boolean {
  const plan = armed
  armed = undefined
  if (!plan) return false
  const logFailure = (error: unknown) => console.error('[updates] could not start the update helper:', error)
  let log: number | undefined
  try {
    log = openSync(join(plan.updatesDir, LOG_FILE), 'a', 0o600)
    const { HOME, USER, TMPDIR } = process.env
    const helper = spawnImpl('/bin/sh', [join(plan.updatesDir, SCRIPT_FILE), ...swapHelperArgs(plan)], {
      detached: true,
      stdio: ['ignore', log, log],
      env: { PATH: '/usr/bin:/bin:/usr/sbin:/sbin', HOME, USER, TMPDIR },
    })
    helper.on('error', logFailure).unref()
    return helper.pid !== undefined
  } catch (error) {
    logFailure(error)
    return false
  } finally {
    if (log !== undefined) closeSync(log)
  }
}
