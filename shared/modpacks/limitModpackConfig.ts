import type { InstanceData } from '../instances/Instance.ts'
import { mendArguments } from '../launch/argumentWords.ts'
import type { ModpackInstanceConfig } from './instanceConfigs.ts'

/** What somebody else's modpack may say of an instance. The rest, such as commands and variables, is the player's alone. */
const FIELDS = [
  'name',
  'author',
  'description',
  'url',
  'icon',
  'runtime',
  'version',
  'modpackVersion',
  'minMemory',
  'maxMemory',
  'assignMemory',
  'upstream',
] as const satisfies (keyof InstanceData)[]

/** In characters. All windows show these texts, and none could be read with longer ones. */
const MAX_LENGTHS: Partial<Record<keyof InstanceData, number>> = { name: 256, author: 256, modpackVersion: 256, description: 65_536 }

/**
 * Arguments that tune Java. Others could have it run programs or load code; and a value that names a place, or the way there, could
 * have the game sign in at somebody else's.
 */
const HARMLESS_ARGUMENT =
  /^(-Xm[sxn]\d+[kmgt]?|-Xss\d+[kmgt]?|-XX:[+-]\w+|-XX:\w+=\d+[kmgt]?|--add-(opens|exports)(=\S+)?|-D(?!\S*(proxy|\.ssl\.|\.security\.))[^=\s]+(=[^/\\:]*)?)$/i

function isHarmless(argument: string, position: number, all: string[]): boolean {
  // "--add-opens" may have its value as a word of its own.
  const belongsToLast = /^--add-(opens|exports)$/.test(all[position - 1] ?? '')
  return belongsToLast ? /^[\w.]+\/[\w.]+=[\w.,-]+$/.test(argument) : HARMLESS_ARGUMENT.test(argument)
}

/** Arguments of the game that name the way to its sign-in, or other folders than its own. Their value follows, or is part of the word. */
const REDIRECTION = /^--?(proxy\w*|(game|assets|resourcePack)Dir)(=|$)/i

function staysHere(argument: string, position: number, all: string[]): boolean {
  const last = all[position - 1] ?? ''
  return !REDIRECTION.test(argument) && (last.includes('=') || !REDIRECTION.test(last))
}

/** As the game gets them. Quotes that are left could hide what comes out of them later. */
const getArguments = (words: string[]) => mendArguments(words).filter((word) => !word.includes('"'))

/**
 * Leaves of a modpack's options what a stranger may decide.
 * @param javas the paths of the Java runtimes that the launcher knows
 */
export function limitModpackConfig(config: Partial<InstanceData> & ModpackInstanceConfig, javas: string[] = []): ModpackInstanceConfig {
  const shorten = (field: keyof InstanceData, value: unknown) => (typeof value === 'string' ? value.slice(0, MAX_LENGTHS[field]) : value)
  const limited = Object.fromEntries(FIELDS.filter((field) => field in config).map((field) => [field, shorten(field, config[field])]))
  const vmOptions = config.vmOptions && getArguments(config.vmOptions).filter(isHarmless)
  // Some packs have a text there, which no game gets.
  const mcOptions = Array.isArray(config.mcOptions) ? getArguments(config.mcOptions).filter(staysHere) : undefined
  return {
    ...(limited as unknown as ModpackInstanceConfig),
    ...(vmOptions && { vmOptions }),
    ...(mcOptions && { mcOptions }),
    ...(config.java && javas.includes(config.java) && { java: config.java }),
  }
}
