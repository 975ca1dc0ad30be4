import { isModPath } from '#shared/instances/switchedMods'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'
import { isChangedThere, isUnchanged, ON_ITS_WAY, type FileState, type Worlds } from './earlierExport.ts'

/** What a file is to a server. Its program goes as the settings of a modpack do. */
type FileKind = 'mod' | 'setting' | 'serverSetting' | 'world' | 'playedWorld' | 'other'

export const SERVER_PROPERTIES = 'server.properties'
/** What a server is set to, and who may join it. */
const SERVER_SETTINGS = [SERVER_PROPERTIES, 'whitelist.json', 'ops.json', 'banned-players.json', 'banned-ips.json']

/** The program of the game without a mod loader. */
export const PROGRAM = 'server.jar'

/** In bytes, of a list with nobody in it. */
const EMPTY_LIST = 3

export function getFileKind(path: string, worlds: Worlds = new Map()): FileKind {
  const [folder] = path.split('/') as [string]
  if (isModPath(path)) return 'mod'
  if (SETTINGS_FOLDERS.includes(folder) || path === PROGRAM) return 'setting'
  // Mods keep ranks and permissions beside them.
  if (SERVER_SETTINGS.includes(path) || folder === 'mods') return 'serverSetting'
  return worlds.get(folder) ?? 'other'
}

/**
 * Decides what becomes of a file of a server: it gets what is new here, and loses what has gone here, but what its owner has
 * changed since it was given stays.
 * @param given how the file was given away last time, if it was
 * @param here how it is in the game now; nothing when it has gone
 * @param there how it is in the server's folder
 */
export function decide(kind: FileKind, { given, here, there }: Record<'given' | 'here' | 'there', FileState | undefined>): 'give' | 'leave' | 'remove' {
  if (kind === 'playedWorld') return 'leave'
  // Without its mods, or with an old one beside the new, the server would not start.
  if (kind === 'mod') return here ? 'give' : 'remove'
  if (there && isUnchanged(here, given)) return 'leave'
  if (there && kind !== 'world' && isOwners(kind, there, given, here)) return 'leave'
  if (here) return 'give'
  return kind === 'world' || kind === 'setting' ? 'remove' : 'leave'
}

function isOwners(kind: FileKind, there: FileState, given: FileState | undefined, here: FileState | undefined): boolean {
  // A server that was there before keeps the port that its host has given it, and whom it knows.
  if (!given) return kind === 'serverSetting' && there.size > EMPTY_LIST
  return !isUnchanged(given, ON_ITS_WAY) && isChangedThere(there, given, here)
}
