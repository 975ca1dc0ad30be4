import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { getFullLocale } from '#host/system/getFullLocale'

/** Maximum length of an error message, in characters. The end of a longer one is kept, as it tells the most. */
const MAX_MESSAGE = 20_000

interface JavaRunOptions {
  cwd?: string
  /** Kills Java. The run then fails with the signal's reason, after the process has ended. */
  signal?: AbortSignal
  /** Input for Java. The stream stays open until the launcher exits. */
  input?: string
  /** Called for each line of Java's standard output. */
  onLine?(line: string): void
}

/** Runs Java until it exits. If the exit code is not 0, throws an error with the text of Java's error output. */
export async function runJava(java: string, args: string[], { cwd, signal, input = '', onLine }: JavaRunOptions = {}): Promise<void> {
  const env = { ...process.env, ...getFullLocale() }
  signal?.throwIfAborted()
  const child = spawn(java, args, { cwd, env, windowsHide: true })
  // Java has nothing to save, and may ignore a softer signal.
  const stop = () => void child.kill('SIGKILL')
  signal?.addEventListener('abort', stop)
  let message = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => (message = (message + text).slice(-MAX_MESSAGE)))
  const lines = createInterface(child.stdout).on('line', (line) => onLine?.(line))
  // Java may exit before it has read all input, which causes an error here.
  child.stdin.on('error', () => {})
  child.stdin.write(input)
  try {
    await new Promise<void>((resolve, reject) => {
      child.on('error', reject)
      child.on('close', (code, killedBy) => (code === 0 ? resolve() : reject(new Error(message.trim() || `Java ended with ${killedBy ?? code}`))))
    })
  } catch (error) {
    signal?.throwIfAborted()
    throw error
  } finally {
    signal?.removeEventListener('abort', stop)
    lines.close()
  }
}
