import { spawn } from 'node:child_process'

/** The command that starts the launcher: Node, its options, and the script. */
export function getProgramCommand(): [program: string, ...args: string[]] {
  // On Windows, a small starter program keeps Node from opening a console window.
  const starter = process.env.TARQ_STARTER
  return starter ? [starter] : [process.execPath, ...process.execArgv, process.argv[1]]
}

/** Starts the launcher with these arguments. The new process goes on after this one has ended. */
export function startProgram(args: string[]) {
  const [program, ...programArgs] = getProgramCommand()
  spawn(program, [...programArgs, ...args], { detached: true, stdio: 'ignore', windowsHide: true }).unref()
}

/** Starts the launcher again as soon as this process has ended. */
export function relaunchAtExit(args: string[]) {
  process.once('exit', () => startProgram(args))
}
