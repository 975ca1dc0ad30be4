import { relative } from 'node:path'
import splitWords from 'string-argv'
import type { LaunchArgument } from '#shared/versions/ResolvedVersion'
import type { Platform } from '../versions/platform.ts'
import { checkAllowed } from '../versions/rules.ts'

/** Replaces placeholders such as "${version_name}". One without a value stays. */
export function format(template: string, table: Record<string, unknown>): string {
  return template.replace(/\$\{(.*?)\}/g, (placeholder, name) => String((Object.hasOwn(table, name) && table[name]) || placeholder))
}

/** Returns the arguments whose rules match the platform and the enabled features. */
export function normalizeArguments(entries: LaunchArgument[], platform: Platform, features: string[]): string[] {
  return entries.flatMap((entry) => {
    const { rules, value } = typeof entry === 'string' ? { value: entry } : entry
    if (!value || !checkAllowed(rules, platform, features)) return []
    return value
  })
}

/** Java's arguments for its memory. The minimum is limited to the maximum, as Java would refuse to start. */
export function memoryArguments({ minMemory = 0, maxMemory }: { minMemory?: number; maxMemory?: number }): string[] {
  if (maxMemory) minMemory = Math.min(minMemory, maxMemory)
  return [...(minMemory ? [`-Xms${minMemory}M`] : []), ...(maxMemory ? [`-Xmx${maxMemory}M`] : [])]
}

/** Puts another program, such as a profiler, in front of a command. The command becomes its arguments. */
export function unshiftPrependCommand(command: string[], words: string[] | undefined): void {
  command.unshift(...(words ?? []).filter((word) => word.trim()))
}

/**
 * On Windows, Java reads its arguments in the system's code page, which lacks most letters. A path with other letters is made
 * relative to Java's working directory, if that removes them.
 */
export function getPathForJava(path: string, start: string, { name }: Pick<Platform, 'name'>): string {
  if (name !== 'windows' || isPlain(path)) return path
  const way = relative(start, path) || '.'
  return isPlain(way) ? way : path
}

const isPlain = (text: string) => /^[ -~]*$/.test(text)

/** Splits a command line at white space, but not within single or double quotes. The quotes are removed. */
export function splitCommandLine(text: string): string[] {
  return splitWords(text)
}
