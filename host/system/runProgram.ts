import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { promisify } from 'node:util'

/** Timeout for the system's small programs, in ms. They answer at once or hang. */
const PATIENCE = 10_000
/** Timeout for scripts, in ms. PowerShell and `osascript` take seconds to start, and longer on a busy machine. */
const SCRIPT_PATIENCE = 60_000
/** No timeout, for programs that wait for the user. */
export const NO_LIMIT = Infinity

interface RunOptions {
  env?: Record<string, string>
  cwd?: string
  /** Timeout in ms. After that, the program is killed and counts as failed. */
  limit?: number
}

interface ProgramResult {
  /** The exit code; -1 if the program is missing or was killed after the timeout. */
  code: number
  output: string
  /** What the program has written to stderr. */
  errors: string
}

/** Runs a program until it exits. The arguments are passed without a shell. */
export async function runProgram(program: string, args: string[], { env, cwd, limit = PATIENCE }: RunOptions = {}): Promise<ProgramResult> {
  // The option `timeout` would wait for the end of a program that cannot be killed, as while it reads a lost network drive.
  const signal = limit === NO_LIMIT ? undefined : AbortSignal.timeout(limit)
  const options = { env: { ...process.env, ...env }, cwd, signal, windowsHide: true, maxBuffer: 16 * 1024 * 1024 } as const
  try {
    const run = promisify(execFile)(program, args, options)
    // Node only sends SIGTERM, which a hanging program may ignore.
    signal?.addEventListener('abort', () => run.child.kill('SIGKILL'))
    const { stdout, stderr } = await run
    return { code: 0, output: stdout.trimEnd(), errors: stderr.trim() }
  } catch (error) {
    const { code, stdout = '', stderr = '' } = error as { code?: unknown; stdout?: string; stderr?: string }
    return { code: typeof code === 'number' ? code : -1, output: stdout.trimEnd(), errors: stderr.trim() }
  }
}

/**
 * Runs a PowerShell script until it exits.
 * @param values variables that the script reads as `$env:NAME`, so that texts from outside never become part of the script
 */
export function runPowerShell(script: string, values: Record<string, string> = {}, limit = SCRIPT_PATIENCE): Promise<ProgramResult> {
  return runProgram('powershell.exe', getPowerShellArguments(script), { env: values, limit })
}

/** Starts a PowerShell script that reads commands from its input, and ends when the input is closed. */
export function startPowerShell(script: string, values: Record<string, string> = {}): ChildProcess {
  const env = { ...process.env, ...values }
  return spawn('powershell.exe', getPowerShellArguments(script), { env, windowsHide: true, stdio: ['pipe', 'ignore', 'ignore'] })
}

/** Runs a script in JavaScript for Automation. Its function `run` gets the given arguments. */
export function runAppleScript(script: string, args: string[] = [], limit = SCRIPT_PATIENCE): Promise<ProgramResult> {
  return runProgram('osascript', ['-l', 'JavaScript', '-e', script, ...args], { limit })
}

function getPowerShellArguments(script: string): string[] {
  const preamble = `$ErrorActionPreference = 'Stop'; [Console]::OutputEncoding = [Text.Encoding]::UTF8`
  const encoded = Buffer.from(`${preamble}\n${script}`, 'utf16le').toString('base64')
  return ['-NoProfile', '-STA', '-ExecutionPolicy', 'Bypass', '-EncodedCommand', encoded]
}
