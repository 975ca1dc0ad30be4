import type { GameOptions } from '#shared/state/GameOptionsState'
import { setOptionLines } from './optionLines.ts'

const PACK_LISTS = ['resourcePacks', 'incompatibleResourcePacks']

/** Reads `options.txt`: a name and a value on each line, with nothing that tells of which kind the value is. */
export function parseGameOptions(text: string): GameOptions {
  const options: GameOptions = {}
  for (const line of text.split('\n')) {
    const end = line.indexOf(':')
    if (end > 0) options[line.slice(0, end)] = parseValue(line.slice(end + 1).trim())
  }
  return options
}

/**
 * Changes options in the text of `options.txt`. The game writes all that it knows, so an option that is missing there
 * belongs to another version of it and is left out; unless there are none yet. All versions know the lists of packs.
 */
export function setGameOptions(text: string, options: GameOptions): { text: string; changes: GameOptions } {
  const current = parseGameOptions(text)
  const isEmpty = Object.keys(current).length === 0
  const isChange = ([name, value]: [string, unknown]) => {
    if (value === undefined) return false
    return Object.hasOwn(current, name) ? current[name] !== value : isEmpty || PACK_LISTS.includes(name)
  }
  const changes: GameOptions = Object.fromEntries(Object.entries(options).filter(isChange))
  const values = Object.entries(changes).map(([name, value]) => [name, typeof value === 'string' ? value : JSON.stringify(value)])
  return { changes, text: setOptionLines(text, ':', Object.fromEntries(values)) }
}

/** Puts packs into the places of others, by the names of their files. */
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

/** Current versions of the game write JSON, with names such as "Bob\u0027s pack.zip"; old ones left out the quotes. */
function parseList(text: string): string[] {
  try {
    const list = JSON.parse(text)
    if (list.every((item: unknown) => typeof item === 'string')) return list
  } catch {
    // Then it is of the old kind.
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
