import { spawnSync } from 'node:child_process'

/**
 * Variables with which other programs know all letters. On Linux they know only those of English where any part of the user's
 * locale is not installed. Java then finds no jar behind an umlaut, and a game saves its worlds beside its folder. The browser
 * loses dropped files that have one in their names, and with one in its profile's path its storage crashes again and again.
 * This waits for the answer, which takes milliseconds: the browser has to start before all that the launcher loads.
 */
export function getFullLocale(): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return {}
  const { status, stdout, stderr } = spawnSync('locale', ['charmap'], { encoding: 'utf8' })
  return status === 0 && (stdout.trim() !== 'UTF-8' || stderr) ? { LC_ALL: 'C.UTF-8' } : {}
}
