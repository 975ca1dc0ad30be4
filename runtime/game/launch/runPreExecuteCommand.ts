import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { LaunchException } from '#shared/exceptions/Exception'
import type { Logger } from '../../core/logs/Logger.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { endGroup } from './endGroup.ts'
import type { OutputDecoder } from './output/OutputDecoder.ts'

/** Maximum length of the command's output that is kept, in bytes. */
const MAX_OUTPUT = 64 * 1024

/** Runs the user's own command in the instance's folder. It has no timeout, but ends when the user cancels the launch. */
export async function runPreExecuteCommand(command: string, cwd: string, logger: Logger, decoder: OutputDecoder, signal: AbortSignal): Promise<void> {
  if (!command.trim()) return
  // The command itself is not logged, as it may contain a password.
  logger.log('Executing pre-launch command')
  // Output is decoded as a whole: Windows programs write in the system's code page, which cannot be detected from a few letters.
  let [output, errors] = [Buffer.alloc(0), Buffer.alloc(0)]
  const add = (kept: Buffer, chunk: Buffer) => Buffer.concat([kept, chunk]).subarray(-MAX_OUTPUT)
  let code: number | null
  try {
    // The system reports a missing working directory as if its shell were missing, so it is created.
    await makeFolder(cwd)
    signal.throwIfAborted()
    // In its own process group, the command can be ended with its child processes. On Windows, that would open a console.
    const detached = process.platform !== 'win32'
    const child = spawn(command, { shell: true, windowsHide: true, detached, cwd, stdio: ['ignore', 'pipe', 'pipe'] })
    const end = async () => void ((await endGroup(child.pid!, false)) || (await endGroup(child.pid!, true)))
    signal.addEventListener('abort', end)
    child.once('exit', () => signal.removeEventListener('abort', end))
    child.stdout.on('data', (chunk) => (output = add(output, chunk)))
    child.stderr.on('data', (chunk) => (errors = add(errors, chunk)))
    const closed = new Promise((resolve) => child.once('close', resolve))
    void closed.then(async () => {
      if (output.length) logger.log(`[Pre-Launch CMD] ${(await decoder.decode(output)).trim()}`)
      if (errors.length) logger.warn(`[Pre-Launch CMD Error] ${await decoder.decode(errors)}`)
    })
    ;[code] = await once(child, 'exit')
    // Waits for the rest of the error output, but only briefly: a child process of the command may keep it open.
    if (code !== 0) await Promise.race([closed, sleep(1000)])
  } catch (cause) {
    const error = (cause as Error).message
    logger.warn(`Pre-launch command failed: ${error}`)
    throw new LaunchException({ type: 'launchPreExecuteCommandFailed', command, error }, 'Failed to execute pre-command', {
      cause,
    })
  }
  if (code !== 0) {
    const error = `Pre-launch command exited with code ${code}. Error: ${await decoder.decode(errors)}`
    throw new LaunchException({ type: 'launchPreExecuteCommandFailed', command, error }, 'Pre-launch command failed')
  }
  logger.log('Pre-launch command executed successfully')
}
