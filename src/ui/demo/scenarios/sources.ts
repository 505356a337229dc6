// The scripts that a demonstration shows, and the changes it makes to them.

export interface TextEdit {
  old_string: string
  new_string: string
}

export interface NewScript {
  targetFile: string
  className: 'Script' | 'LocalScript' | 'ModuleScript'
  source: string
}

export interface ScriptChange {
  targetFile: string
  /** Only for a script that is created. */
  className?: NewScript['className']
  edits: TextEdit[]
  added: number
  removed: number
}

export interface ReviewedChange extends ScriptChange {
  oldSource: string
  newSource: string
}

/** Reads the files that `import.meta.glob` found in a folder `sources`, each without its last line break. */
export const sourceReader = (files: Record<string, string>) => (name: string) => {
  const source = files[`./sources/${name}`]
  if (source === undefined) throw new Error(`There is no source file ${name}.`)
  return source.trimEnd()
}

export const countLines = (text: string) => text.split('\n').length

export const withEdits = (source: string, edits: TextEdit[]) =>
  edits.reduce((text, edit) => text.replace(edit.old_string, () => edit.new_string), source)

export const creationOf = ({ targetFile, className, source }: NewScript): ReviewedChange => ({
  targetFile,
  className,
  edits: [{ old_string: '', new_string: source }],
  added: countLines(source),
  removed: 0,
  oldSource: '',
  newSource: source,
})

/** The result of a `playtest` call whose harness printed these lines. */
export const playtestReport = (seconds: number, lines: string[], separator = ',') =>
  [
    `playtest (${seconds}s, ended early on PLAYTEST_DONE, state reverted):`,
    lines.join('\n'),
    `Harness scripts removed. Do NOT call EndTest${separator} use playtest or start_stop_play(false) to exit Play.`,
  ].join('\n\n')
