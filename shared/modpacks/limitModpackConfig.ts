import type { InstanceData } from '../instances/Instance.ts'
import { repairArguments } from '../launch/argumentWords.ts'
import type { ModpackInstanceConfig } from './instanceConfigs.ts'

/** Properties of an instance that a foreign modpack may set. Others, such as commands and environment variables, are left to the user. */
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

/** Maximum lengths of a modpack's texts, in characters, as windows show these texts in full. */
const MAX_LENGTHS: Partial<Record<keyof InstanceData, number>> = { name: 256, author: 256, modpackVersion: 256, description: 65_536 }

/**
 * Harmless arguments of Java. Others could run programs or load code. Values with a path, a URL or a proxy could send the sign-in to a
 * foreign server.
 */
const HARMLESS_ARGUMENT =
  /^(-Xm[sxn]\d+[kmgt]?|-Xss\d+[kmgt]?|-XX:[+-]\w+|-XX:\w+=\d+[kmgt]?|--add-(opens|exports)(=\S+)?|-D(?!\S*(proxy|\.ssl\.|\.security\.))[^=\s]+(=[^/\\:]*)?)$/i

function isHarmless(argument: string, position: number, all: string[]): boolean {
  // The value of "--add-opens" may be an argument of its own.
  const belongsToLast = /^--add-(opens|exports)$/.test(all[position - 1] ?? '')
  return belongsToLast ? /^[\w.]+\/[\w.]+=[\w.,-]+$/.test(argument) : HARMLESS_ARGUMENT.test(argument)
}

/** Arguments of the game that set a proxy for its sign-in, or folders outside the instance. The value may be the next argument. */
const REDIRECTION = /^--?(proxy\w*|(game|assets|resourcePack)Dir)(=|$)/i

function staysHere(argument: string, position: number, all: string[]): boolean {
  const last = all[position - 1] ?? ''
  return !REDIRECTION.test(argument) && (last.includes('=') || !REDIRECTION.test(last))
}

/**
 * Splits a modpack's arguments as the game receives them. Arguments with remaining quotes are dropped, as those could hide a
 * forbidden value.
 */
const getArguments = (words: string[]) => repairArguments(words).filter((word) => !word.includes('"'))

/**
 * Removes settings that a foreign modpack must not decide.
 * @param javas paths of the Java runtimes that the launcher knows
 */
export function limitModpackConfig(config: Partial<InstanceData> & ModpackInstanceConfig, javas: string[] = []): ModpackInstanceConfig {
  const shorten = (field: keyof InstanceData, value: unknown) => (typeof value === 'string' ? value.slice(0, MAX_LENGTHS[field]) : value)
  const limited = Object.fromEntries(FIELDS.filter((field) => field in config).map((field) => [field, shorten(field, config[field])]))
  const vmOptions = config.vmOptions && getArguments(config.vmOptions).filter(isHarmless)
  // Some modpacks have a string in place of the list of arguments. The game never receives it.
  const mcOptions = Array.isArray(config.mcOptions) ? getArguments(config.mcOptions).filter(staysHere) : undefined
  return {
    ...(limited as unknown as ModpackInstanceConfig),
    ...(vmOptions && { vmOptions }),
    ...(mcOptions && { mcOptions }),
    ...(config.java && javas.includes(config.java) && { java: config.java }),
  }
}
