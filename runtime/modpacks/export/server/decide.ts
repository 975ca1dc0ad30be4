import { isModPath } from '#shared/instances/switchedMods'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'
import { isChangedThere, isUnchanged, ON_ITS_WAY, type FileState, type Worlds } from './earlierExport.ts'

/** Role of a file in a server. The game's program is treated like the settings of a modpack. */
type FileKind = 'mod' | 'setting' | 'serverSetting' | 'world' | 'playedWorld' | 'other'

export const SERVER_PROPERTIES = 'server.properties'
/** Settings of a server, and lists of players who may join. */
const SERVER_SETTINGS = [SERVER_PROPERTIES, 'whitelist.json', 'ops.json', 'banned-players.json', 'banned-ips.json']

/** Name of the game's server program without a mod loader. */
export const PROGRAM = 'server.jar'

/** Size of an empty list of players, in bytes. */
const EMPTY_LIST = 3

export function getFileKind(path: string, worlds: Worlds = new Map()): FileKind {
  const [folder] = path.split('/') as [string]
  if (isModPath(path)) return 'mod'
  if (SETTINGS_FOLDERS.includes(folder) || path === PROGRAM) return 'setting'
  // Some mods store ranks and permissions in the folder `mods`.
  if (SERVER_SETTINGS.includes(path) || folder === 'mods') return 'serverSetting'
  return worlds.get(folder) ?? 'other'
}

/**
 * Decides what an export does with a file. Changes by the server's owner are kept.
 * @param given state of the file at the last export. Undefined if it was not exported
 * @param here state of the file in the instance. Undefined if it was deleted
 * @param there state of the file in the server's folder
 */
export function decide(kind: FileKind, { given, here, there }: Record<'given' | 'here' | 'there', FileState | undefined>): 'give' | 'leave' | 'remove' {
  if (kind === 'playedWorld') return 'leave'
  // The server would not start with a missing mod, or with two versions of one.
  if (kind === 'mod') return here ? 'give' : 'remove'
  if (there && isUnchanged(here, given)) return 'leave'
  if (there && kind !== 'world' && isOwners(kind, there, given, here)) return 'leave'
  if (here) return 'give'
  return kind === 'world' || kind === 'setting' ? 'remove' : 'leave'
}

function isOwners(kind: FileKind, there: FileState, given: FileState | undefined, here: FileState | undefined): boolean {
  // An existing server keeps settings that no export has written, such as the port from its hosting company, and lists of players.
  if (!given) return kind === 'serverSetting' && there.size > EMPTY_LIST
  return !isUnchanged(given, ON_ITS_WAY) && isChangedThere(there, given, here)
}
