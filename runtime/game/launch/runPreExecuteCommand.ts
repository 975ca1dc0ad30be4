import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { LaunchException } from '#shared/exceptions/Exception'
import type { Logger } from '../../core/logs/Logger.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { endGroup } from './endGroup.ts'
import type { OutputDecoder } from './output/OutputDecoder.ts'

/** How much is kept of what the command says, in bytes. */
const MAX_OUTPUT = 64 * 1024

/** Runs the user's own command in the instance folder and waits for it, however long it takes, unless they cancel the launch. */
export async function runPreExecuteCommand(command: string, cwd: string, logger: Logger, decoder: OutputDecoder, signal: AbortSignal): Promise<void> {
  if (!command.trim()) return
  // Not the command itself, which may hold a password.
  logger.log('Executing pre-launch command')
  // It is read as a whole: programs of Windows write in the system's code page, which a few letters do not tell.
  let [output, errors] = [Buffer.alloc(0), Buffer.alloc(0)]
  const add = (kept: Buffer, chunk: Buffer) => Buffer.concat([kept, chunk]).subarray(-MAX_OUTPUT)
  let code: number | null
  try {
    // The system reports a missing working folder as if its shell were missing.
    await makeFolder(cwd)
    signal.throwIfAborted()
    // Apart from the launcher, it can be ended with all that it has started. Windows would show it in a console.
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
    // A program that the command leaves running may keep the output open for good.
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
