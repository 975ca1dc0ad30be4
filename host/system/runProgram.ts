import { execFile, spawn, type ChildProcess } from 'node:child_process'

interface ProgramResult {
  /** The exit code; -1 when the program is not there. */
  code: number
  output: string
  /** What the program has complained of. */
  errors: string
}

/** Runs one of the system's own programs to its end. The arguments reach it as they are, without a command shell. */
export function runProgram(program: string, args: string[], env: Record<string, string> = {}): Promise<ProgramResult> {
  return new Promise((resolve) => {
    const options = { env: { ...process.env, ...env }, windowsHide: true, maxBuffer: 16 * 1024 * 1024 }
    execFile(program, args, options, (error, output, errors) => {
      resolve({ code: error ? (typeof error.code === 'number' ? error.code : -1) : 0, output: output.trimEnd(), errors: errors.trim() })
    })
  })
}

/**
 * Runs a script of Windows PowerShell to its end.
 * @param values what the script reads as `$env:NAME`: outside texts never become part of the script
 */
export function runPowerShell(script: string, values: Record<string, string> = {}): Promise<ProgramResult> {
  return runProgram('powershell.exe', getPowerShellArguments(script), values)
}

/** Starts a script that goes on and reads its orders from its input. It ends when the input does. */
export function startPowerShell(script: string, values: Record<string, string> = {}): ChildProcess {
  const env = { ...process.env, ...values }
  return spawn('powershell.exe', getPowerShellArguments(script), { env, windowsHide: true, stdio: ['pipe', 'ignore', 'ignore'] })
}

/** Runs a script in the automation language of macOS. It reads the given texts as the arguments of its `run`. */
export function runAppleScript(script: string, args: string[] = []): Promise<ProgramResult> {
  return runProgram('osascript', ['-l', 'JavaScript', '-e', script, ...args])
}

function getPowerShellArguments(script: string): string[] {
  const preamble = `$ErrorActionPreference = 'Stop'; [Console]::OutputEncoding = [Text.Encoding]::UTF8`
  const encoded = Buffer.from(`${preamble}\n${script}`, 'utf16le').toString('base64')
  return ['-NoProfile', '-STA', '-ExecutionPolicy', 'Bypass', '-EncodedCommand', encoded]
}
