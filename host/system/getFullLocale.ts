// eslint-disable-next-line @typescript-eslint/no-restricted-imports -- the browser has to start before all that the launcher loads
import { spawnSync } from 'node:child_process'

/** Timeout for the program `locale`, in ms. */
const PATIENCE = 1000

let found: Record<string, string> | undefined

/**
 * Environment variables that let other programs use all characters. On Linux, a program is limited to ASCII if a part of the
 * user's locale is not installed: Java finds no jar in a folder with an umlaut, and the browser loses dropped files or crashes.
 * The first call blocks the process for some milliseconds, as the browser's start needs the answer.
 */
export const getFullLocale = (): Record<string, string> => (found ??= findFullLocale())

function findFullLocale(): Record<string, string> {
  if (process.platform !== 'linux') return {}
  const { status, stdout, stderr } = spawnSync('locale', ['charmap'], { encoding: 'utf8', timeout: PATIENCE, killSignal: 'SIGKILL' })
  return status === 0 && (stdout.trim() !== 'UTF-8' || stderr) ? { LC_ALL: 'C.UTF-8' } : {}
}
