import { runProgram } from './runProgram.ts'

/**
 * Variables with which other programs know all letters. On Linux they know only those of English where any part of the user's
 * locale is not installed. Java then finds no jar behind an umlaut, and a game saves its worlds beside its folder. The browser
 * loses dropped files that have one in their names, and with one in its profile's path its storage crashes again and again.
 */
export async function getFullLocale(): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== 'linux') return {}
  const { code, output, errors } = await runProgram('locale', ['charmap'])
  return code === 0 && (output !== 'UTF-8' || errors) ? { LC_ALL: 'C.UTF-8' } : {}
}
