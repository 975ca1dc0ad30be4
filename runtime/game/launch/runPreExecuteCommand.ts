import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { LaunchException } from '#shared/exceptions/Exception'
import type { Logger } from '../../core/logs/Logger.ts'
import { makeFolder } from '../../files/makeFolder.ts'

/** Runs the user's own command in the instance folder and waits for it, however long it takes. */
export async function runPreExecuteCommand(command: string, cwd: string, logger: Logger): Promise<void> {
  if (!command.trim()) return
  // Not the command itself, which may hold a password.
  logger.log('Executing pre-launch command')
  const errors: string[] = []
  let code: number | null
  try {
    // The system reports a missing working folder as if its shell were missing.
    await makeFolder(cwd)
    const child = spawn(command, { shell: true, windowsHide: true, cwd, stdio: ['ignore', 'pipe', 'pipe'] })
    child.stdout.setEncoding('utf-8').on('data', (text) => logger.log(`[Pre-Launch CMD] ${text.trim()}`))
    child.stderr.setEncoding('utf-8').on('data', (text) => {
      errors.push(text)
      logger.warn(`[Pre-Launch CMD Error] ${text}`)
    })
    const closed = new Promise((resolve) => child.once('close', resolve))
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
    const error = `Pre-launch command exited with code ${code}. Error: ${errors.join('')}`
    throw new LaunchException({ type: 'launchPreExecuteCommandFailed', command, error }, 'Pre-launch command failed')
  }
  logger.log('Pre-launch command executed successfully')
}
