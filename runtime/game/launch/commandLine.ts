import { relative } from 'node:path'
import splitWords from 'string-argv'
import type { LaunchArgument } from '#shared/versions/ResolvedVersion'
import type { Platform } from '../versions/platform.ts'
import { checkAllowed } from '../versions/rules.ts'

/** Fills the "${…}" of a version file. One without a value stays as it is. */
export function format(template: string, table: Record<string, unknown>): string {
  return template.replace(/\$\{(.*?)\}/g, (placeholder, name) => String((Object.hasOwn(table, name) && table[name]) || placeholder))
}

/** The words that apply on a platform with these features on. */
export function normalizeArguments(entries: LaunchArgument[], platform: Platform, features: string[]): string[] {
  return entries.flatMap((entry) => {
    const { rules, value } = typeof entry === 'string' ? { value: entry } : entry
    if (!value || !checkAllowed(rules, platform, features)) return []
    return value
  })
}

/** A minimum above the maximum is lowered to it: Java would refuse to start. */
export function memoryArguments({ minMemory = 0, maxMemory }: { minMemory?: number; maxMemory?: number }): string[] {
  if (maxMemory) minMemory = Math.min(minMemory, maxMemory)
  return [...(minMemory ? [`-Xms${minMemory}M`] : []), ...(maxMemory ? [`-Xmx${maxMemory}M`] : [])]
}

/** Puts another program, such as a profiler, in front of a command, which becomes its arguments. */
export function unshiftPrependCommand(command: string[], words: string[] | undefined): void {
  command.unshift(...(words ?? []).filter((word) => word.trim()))
}

/**
 * How Java is told of a path. On Windows it reads its command line in the code page of the system, which lacks most letters:
 * so a path with others than those of English is given from the folder in which Java starts, if that spares it them.
 */
export function tellJava(path: string, start: string, { name }: Pick<Platform, 'name'>): string {
  if (name !== 'windows' || isPlain(path)) return path
  const way = relative(start, path) || '.'
  return isPlain(way) ? way : path
}

const isPlain = (text: string) => /^[ -~]*$/.test(text)

/** Splits at white space. Text in single or double quotes belongs to one word, without the quotes. */
export function splitCommandLine(text: string): string[] {
  return splitWords(text)
}
