/** What is said of a call: when it is done, while it runs, and when it did not work. */
export interface Verb {
  done: string
  /** A verb without it is not shown until the call is done. */
  running?: string
  /** After "Attempted" and "Interrupted". */
  attempted?: string
  /** Replaces "Attempted …". */
  failed?: string
  /** Replaces "Still …". */
  stillRunning?: string
  /** Names the call before its target where the verb is left out: "Discarded the game" would be wrong for a playtest. */
  noun?: string
}

const verbs = <Name extends string>(all: Record<Name, Verb>) => all

export const VERBS = verbs({
  ask: { done: 'Asked', running: 'Asking Questions', attempted: 'ask' },
  capture: { done: 'Captured', running: 'Capturing', attempted: 'capture', noun: 'screenshot of' },
  change: { done: 'Changed', running: 'Changing', attempted: 'change', noun: 'change to' },
  check: { done: 'Checked', running: 'Checking', attempted: 'check' },
  choose: { done: 'Chose', running: 'Choosing', attempted: 'choose' },
  click: { done: 'Clicked', running: 'Clicking', attempted: 'click' },
  create: { done: 'Created', running: 'Creating', attempted: 'create' },
  delegate: {
    done: 'Delegated',
    running: 'Delegating to',
    attempted: 'delegate',
    stillRunning: 'Still working with',
  },
  delete: { done: 'Deleted', running: 'Deleting', attempted: 'delete' },
  deploy: { done: 'Deployed', running: 'Deploying', attempted: 'deploy' },
  edit: { done: 'Edited', running: 'Editing', attempted: 'edit' },
  explore: { done: 'Explored', running: 'Exploring', attempted: 'explore', noun: 'look at' },
  generate: { done: 'Generated', running: 'Generating', attempted: 'generate' },
  import: { done: 'Imported', running: 'Importing', attempted: 'import' },
  insert: { done: 'Inserted', running: 'Inserting', attempted: 'insert' },
  load: { done: 'Loaded', running: 'Loading', attempted: 'load' },
  lookUp: { done: 'Looked up' },
  map: { done: 'Mapped', running: 'Mapping', attempted: 'map', noun: 'map of' },
  match: { done: 'Matched', running: 'Matching', attempted: 'match' },
  measure: { done: 'Measured', running: 'Measuring', attempted: 'measure', noun: 'check of' },
  move: { done: 'Moved', running: 'Moving', attempted: 'move' },
  playtest: { done: 'Playtested', running: 'Playtesting', attempted: 'playtest', noun: 'playtest of' },
  propose: { done: 'Proposed', running: 'Proposing', attempted: 'propose' },
  read: { done: 'Read', running: 'Reading', attempted: 'read' },
  remove: { done: 'Removed', attempted: 'remove' },
  render: { done: 'Rendered', running: 'Rendering', noun: 'render of' },
  resolve: { done: 'Resolved', running: 'Resolving', attempted: 'resolve' },
  restart: { done: 'Restarted', running: 'Restarting', attempted: 'restart', noun: 'restart of' },
  retexture: { done: 'Re-textured', running: 'Re-texturing' },
  run: { done: 'Ran', running: 'Running', attempted: 'run' },
  save: { done: 'Saved', attempted: 'save' },
  screenshot: { done: 'Screenshotted', running: 'Screenshotting', attempted: 'screenshot', noun: 'screenshot of' },
  search: { done: 'Searched', running: 'Searching', attempted: 'search' },
  send: { done: 'Sent', running: 'Sending', attempted: 'send' },
  set: { done: 'Set', running: 'Setting', attempted: 'set' },
  share: { done: 'Shared', running: 'Sharing', attempted: 'share' },
  split: { done: 'Split', running: 'Splitting' },
  start: { done: 'Started', running: 'Starting', attempted: 'start' },
  stop: { done: 'Stopped', running: 'Stopping', attempted: 'stop' },
  suggest: { done: 'Suggested', running: 'Suggesting', attempted: 'suggest' },
  switchTo: { done: 'Switched to', failed: 'Skipped' },
  tick: { done: 'Ticked', running: 'Updating', attempted: 'update' },
  update: { done: 'Updated', running: 'Updating', attempted: 'update' },
  upload: { done: 'Uploaded', running: 'Uploading', attempted: 'upload' },
  view: { done: 'Viewed' },
})

export type VerbName = keyof typeof VERBS

export const presentTense = ({ done, running = `${done}…` }: Verb): string => running

export const attemptedAction = ({ attempted = 'action' }: Verb): string => attempted

export const failedActionVerb = (verb: Verb): string => verb.failed ?? `Attempted ${attemptedAction(verb)}`
