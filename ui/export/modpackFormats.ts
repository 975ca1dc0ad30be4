import type { InstanceFile } from '#shared/instances/InstanceFile'
import { isOff } from '#shared/instances/switchedMods'
import { isAllowInModrinthModpack } from '#shared/modpacks/modrinthHosts'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'

/** In which formats a modpack is written. Without any, it is a plain archive. */
interface ModpackFormats {
  emitModrinth: boolean
  /** Only name hosts from which Modrinth lets modpacks download. */
  emitModrinthStrict: boolean
  emitCurseforge: boolean
  emitMcbbs: boolean
}

/** Whether the modpack only names the file, so that its players download it. All else is carried. */
export function isReferenced({ downloads = [], curseforge }: InstanceFile, formats: ModpackFormats): boolean {
  if (formats.emitCurseforge || formats.emitMcbbs) return !!curseforge
  return formats.emitModrinth && downloads.some((address) => isAllowInModrinthModpack(address, formats.emitModrinthStrict))
}

const EXPORTED = [...SETTINGS_FOLDERS, 'mods', 'resourcepacks', 'shaderpacks', 'options.txt', 'optionsof.txt', 'servers.dat']

/** What belongs to the game itself, and not to the one who has played it. */
export const isUsuallyExported = (file: InstanceFile) => !isOff(file) && EXPORTED.some((name) => file.path.startsWith(name))

/** The version after this one, such as "1.2.4" after "1.2.3". */
export function getNextVersion(version: string): string {
  // What stands behind "+" tells of the build, such as the game's version, and does not count.
  const [, start, patch, prerelease] = /^(\d+\.\d+\.)(\d+)(-[^+]+)?(\+.+)?$/.exec(version.trim()) ?? []
  if (!start) return '0.0.1'
  return start + (Number(patch) + (prerelease ? 0 : 1))
}
