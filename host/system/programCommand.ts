import { spawn } from 'node:child_process'

/** The command that starts this program: the runtime, its own options, and the script. */
export function getProgramCommand(): [program: string, ...args: string[]] {
  // On Windows, a starter of its own keeps the runtime from opening a console.
  const starter = process.env.TARQ_STARTER
  return starter ? [starter] : [process.execPath, ...process.execArgv, process.argv[1]]
}

/** Starts this program once more, as one that outlives this process. */
export function startProgram(args: string[]) {
  const [program, ...programArgs] = getProgramCommand()
  spawn(program, [...programArgs, ...args], { detached: true, stdio: 'ignore', windowsHide: true }).unref()
}

/** Starts the program again as soon as this process has ended. */
export function relaunchAtExit(args: string[]) {
  process.once('exit', () => startProgram(args))
}
