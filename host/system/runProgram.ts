import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { promisify } from 'node:util'

/** How long the system's small programs may take, in milliseconds. They answer at once, or hang for good. */
const PATIENCE = 10_000
/** Script engines take seconds to start, and more on a machine that has much else to do. */
const SCRIPT_PATIENCE = 60_000
/** For programs in which the user has something to do. */
export const NO_LIMIT = Infinity

interface RunOptions {
  env?: Record<string, string>
  cwd?: string
  /** In milliseconds. After that, the program is ended, and counts as failed. */
  limit?: number
}

interface ProgramResult {
  /** The exit code; -1 when the program is not there, or did not end in time. */
  code: number
  output: string
  /** What the program has complained of. */
  errors: string
}

/** Runs one of the system's own programs to its end. The arguments reach it as they are, without a command shell. */
export async function runProgram(program: string, args: string[], { env, cwd, limit = PATIENCE }: RunOptions = {}): Promise<ProgramResult> {
  // Not the option "timeout": that would wait for a program that does not end even then, as one that reads a lost network drive.
  const signal = limit === NO_LIMIT ? undefined : AbortSignal.timeout(limit)
  const options = { env: { ...process.env, ...env }, cwd, signal, windowsHide: true, maxBuffer: 16 * 1024 * 1024 } as const
  try {
    const run = promisify(execFile)(program, args, options)
    // Node only asks it to end, which one that hangs may not hear.
    signal?.addEventListener('abort', () => run.child.kill('SIGKILL'))
    const { stdout, stderr } = await run
    return { code: 0, output: stdout.trimEnd(), errors: stderr.trim() }
  } catch (error) {
    const { code, stdout = '', stderr = '' } = error as { code?: unknown; stdout?: string; stderr?: string }
    return { code: typeof code === 'number' ? code : -1, output: stdout.trimEnd(), errors: stderr.trim() }
  }
}

/**
 * Runs a script of Windows PowerShell to its end.
 * @param values what the script reads as `$env:NAME`: outside texts never become part of the script
 */
export function runPowerShell(script: string, values: Record<string, string> = {}, limit = SCRIPT_PATIENCE): Promise<ProgramResult> {
  return runProgram('powershell.exe', getPowerShellArguments(script), { env: values, limit })
}

/** Starts a script that goes on and reads its orders from its input. It ends when the input does. */
export function startPowerShell(script: string, values: Record<string, string> = {}): ChildProcess {
  const env = { ...process.env, ...values }
  return spawn('powershell.exe', getPowerShellArguments(script), { env, windowsHide: true, stdio: ['pipe', 'ignore', 'ignore'] })
}

/** Runs a script in the automation language of macOS. It reads the given texts as the arguments of its `run`. */
export function runAppleScript(script: string, args: string[] = [], limit = SCRIPT_PATIENCE): Promise<ProgramResult> {
  return runProgram('osascript', ['-l', 'JavaScript', '-e', script, ...args], { limit })
}

function getPowerShellArguments(script: string): string[] {
  const preamble = `$ErrorActionPreference = 'Stop'; [Console]::OutputEncoding = [Text.Encoding]::UTF8`
  const encoded = Buffer.from(`${preamble}\n${script}`, 'utf16le').toString('base64')
  return ['-NoProfile', '-STA', '-ExecutionPolicy', 'Bypass', '-EncodedCommand', encoded]
}
