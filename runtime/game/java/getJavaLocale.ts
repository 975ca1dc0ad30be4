import { runProgram } from '#host/system/runProgram'

/**
 * Variables with which Java knows all letters. On Linux it knows only those of English where any part of the user's locale is not
 * installed: it then finds no jar behind an umlaut, and a game saves its worlds beside its folder.
 */
export async function getJavaLocale(): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== 'linux') return {}
  const { code, output, errors } = await runProgram('locale', ['charmap'])
  return code === 0 && (output !== 'UTF-8' || errors) ? { LC_ALL: 'C.UTF-8' } : {}
}
