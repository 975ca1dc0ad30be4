import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { getFullLocale } from '#host/system/getFullLocale'

/** The end of a long text tells the most. In characters. */
const MAX_MESSAGE = 20_000

interface JavaRunOptions {
  /** The folder in which Java starts. */
  cwd?: string
  /** Ends Java. The run fails with the signal's reason, but only once Java is really gone. */
  signal?: AbortSignal
  /** What Java reads. Its input stays open after that, and closes when this program ends. */
  input?: string
  /** Called for each line that Java prints. */
  onLine?(line: string): void
}

/** Runs Java to its end. Fails with what it wrote to its error output when it does not end well. */
export async function runJava(java: string, args: string[], { cwd, signal, input = '', onLine }: JavaRunOptions = {}): Promise<void> {
  const env = { ...process.env, ...getFullLocale() }
  signal?.throwIfAborted()
  const child = spawn(java, args, { cwd, env, windowsHide: true })
  // Nothing it does is to be saved, and a softer signal may be ignored.
  const stop = () => void child.kill('SIGKILL')
  signal?.addEventListener('abort', stop)
  let message = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => (message = (message + text).slice(-MAX_MESSAGE)))
  const lines = createInterface(child.stdout).on('line', (line) => onLine?.(line))
  // Java may end before it has read everything.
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
