import { type ExecFileException, type ExecFileOptions, execFile } from 'node:child_process'

export interface ProgramResult {
  stdout: string
  stderr: string
  /** Set when the program did not start, ended with an exit code above 0 or broke a limit. */
  failure?: ExecFileException
}

/** Runs a program to its end, without a window on Windows. */
export const runProgram = (program: string, args: string[], options: ExecFileOptions = {}): Promise<ProgramResult> =>
  new Promise<ProgramResult>((resolve) => {
    execFile(program, args, { ...options, encoding: 'utf8', windowsHide: true }, (failure, stdout, stderr) =>
      resolve({ stdout, stderr, ...(failure && { failure }) }),
    )
    // Node throws some failures at once, such as that of a program for another processor.
  }).catch((failure) => ({ stdout: '', stderr: '', failure }))
