import { execFile, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { promisify } from 'node:util'
import { startProcess } from './startProcess.ts'

/** A virtual screen with a window manager, so that windows can be moved, maximised and minimised. */
export interface Display {
  /** Value for the environment variable `DISPLAY`, such as ":99". */
  readonly name: string
  /** Runs xdotool, which sends mouse and keyboard events. Returns its output. */
  xdotool(...args: (string | number)[]): Promise<string>
  close(): Promise<void>
}

/**
 * Returns another name for a screen, with which the launcher can only minimize its windows, as on Windows and macOS. All other
 * programs find the screen, but the launcher's X client takes "unix" for the name of another machine.
 */
export const withoutXClient = (name: string) => `unix${name}`

export async function startDisplay(size = '1280x800'): Promise<Display> {
  const server = start('Xvfb', ['-displayfd', '1', '-screen', '0', `${size}x24`, '-nolisten', 'tcp', '-noreset'])
  const name = `:${await firstLine(server)}`
  // openbox runs this command when it is ready to manage windows.
  const manager = start('openbox', ['--sm-disable', '--startup', 'echo ready'], { ...process.env, DISPLAY: name })
  await firstLine(manager)
  return {
    name,
    xdotool: createHands(name),
    async close() {
      await end(manager)
      await end(server)
    },
  }
}

/**
 * Returns a function that runs xdotool on this screen.
 * @param cookie path of the authority file, if the screen requires one
 */
export const createHands =
  (display: string, cookie?: string): Display['xdotool'] =>
  async (...args) => {
    for (;;) {
      try {
        const { stdout } = await promisify(execFile)('xdotool', args.map(String), { env: { ...process.env, DISPLAY: display, XAUTHORITY: cookie } })
        return stdout.trim()
      } catch (error) {
        // xdotool fails to search windows if one closes at that moment.
        if (args[0] !== 'search' || !(error as { stderr: string }).stderr.includes('BadWindow')) throw error
      }
    }
  }

const start = (program: string, args: string[], env = process.env) => startProcess(program, args, { env, stdio: ['ignore', 'pipe', 'ignore'] })

async function firstLine(child: ChildProcess): Promise<string> {
  const ended = once(child, 'exit').then(([code]) => {
    throw new Error(`${child.spawnargs.slice(3).join(' ')} ended with code ${code}`)
  })
  const [line] = await Promise.race([once(child.stdout!, 'data'), ended])
  ended.catch(() => {})
  return String(line).trim()
}

async function end(child: ChildProcess) {
  if (child.exitCode !== null || child.signalCode !== null) return
  child.kill()
  await once(child, 'exit')
}
