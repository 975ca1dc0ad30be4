// eslint-disable-next-line @typescript-eslint/no-restricted-imports -- the browser has to start before all that the launcher loads
import { spawnSync } from 'node:child_process'

/** Who has not answered by then hangs. In milliseconds. */
const PATIENCE = 1000

let found: Record<string, string> | undefined

/**
 * Variables with which other programs know all letters. On Linux they know only those of English where any part of the user's
 * locale is not installed. Java then finds no jar behind an umlaut, and a game saves its worlds beside its folder. The browser
 * loses dropped files that have one in their names, and with one in its profile's path its storage crashes again and again.
 * The first call holds up everything for the milliseconds that the answer takes: the browser has to start before all that
 * the launcher loads.
 */
export const getFullLocale = (): Record<string, string> => (found ??= findFullLocale())

function findFullLocale(): Record<string, string> {
  if (process.platform !== 'linux') return {}
  const { status, stdout, stderr } = spawnSync('locale', ['charmap'], { encoding: 'utf8', timeout: PATIENCE, killSignal: 'SIGKILL' })
  return status === 0 && (stdout.trim() !== 'UTF-8' || stderr) ? { LC_ALL: 'C.UTF-8' } : {}
}
