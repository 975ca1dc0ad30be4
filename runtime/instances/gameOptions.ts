import { isDeepStrictEqual } from 'node:util'
import type { GameOptions } from '#shared/state/GameOptionsState'
import { setOptionLines } from './optionLines.ts'

const PACK_LISTS = ['resourcePacks', 'incompatibleResourcePacks']

/** Parses `options.txt`: a name and a value on each line. The type of a value can only be guessed from its text. */
export function parseGameOptions(text: string): GameOptions {
  const options: GameOptions = {}
  for (const line of text.split('\n')) {
    const end = line.indexOf(':')
    if (end > 0) options[line.slice(0, end)] = parseValue(line.slice(end + 1).trim())
  }
  return options
}

/**
 * Changes options in the text of `options.txt`. Missing options are skipped, as they belong to another version of the game. Only
 * the lists of packs are always added, and all options if there are none yet.
 */
export function setGameOptions(text: string, options: GameOptions): { text: string; changes: GameOptions } {
  const current = parseGameOptions(text)
  const isEmpty = Object.keys(current).length === 0
  const isChange = ([name, value]: [string, unknown]) => {
    if (value === undefined) return false
    return Object.hasOwn(current, name) ? !isDeepStrictEqual(current[name], value) : isEmpty || PACK_LISTS.includes(name)
  }
  const changes: GameOptions = Object.fromEntries(Object.entries(options).filter(isChange))
  const values = Object.entries(changes).map(([name, value]) => [name, typeof value === 'string' ? value : JSON.stringify(value)])
  return { changes, text: setOptionLines(text, ':', Object.fromEntries(values)) }
}

/** Replaces packs in the lists of `options.txt`. `names` holds the new file name for each old one. */
export function renamePacks(text: string, names: ReadonlyMap<string, string>): string {
  const current = parseGameOptions(text)
  const rename = (pack: string) => {
    const [, folder = '', name = ''] = /^(file\/)?(.*)$/s.exec(pack) ?? []
    return names.has(name) ? folder + names.get(name) : pack
  }
  const lists = PACK_LISTS.flatMap((name) => {
    const packs = current[name]
    return Array.isArray(packs) && packs.some((pack) => rename(pack) !== pack) ? [[name, [...new Set(packs.map(rename))]]] : []
  })
  return lists.length > 0 ? setGameOptions(text, Object.fromEntries(lists)).text : text
}

function parseValue(text: string): unknown {
  if (/^\d+$/.test(text) || /^[+-]?\d*\.\d+$/.test(text)) return Number(text)
  if (text === 'true' || text === 'false') return text === 'true'
  if (text.startsWith('[') && text.endsWith(']')) return parseList(text)
  return text
}

/** Current versions of the game write JSON, with names such as "Bob\u0027s pack.zip". Old ones write no quotes. */
function parseList(text: string): string[] {
  try {
    const list = JSON.parse(text)
    if (list.every((item: unknown) => typeof item === 'string')) return list
  } catch {
    // The list is not JSON, so its names have no quotes.
  }
  const items = ['']
  let isQuoted = false
  for (const character of text.slice(1, -1)) {
    if (character === '"') isQuoted = !isQuoted
    else if (character === ',' && !isQuoted) items.push('')
    else items[items.length - 1] += character
  }
  return items.at(-1) ? items : items.slice(0, -1)
}
