import type { InstanceFile } from '#shared/instances/InstanceFile'
import { isOff } from '#shared/instances/switchedMods'
import { isAllowInModrinthModpack } from '#shared/modpacks/modrinthHosts'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'

/** Formats in which a modpack is written. Without any, the export is a plain archive. */
interface ModpackFormats {
  emitModrinth: boolean
  /** Whether the modpack only refers to files on hosts from which Modrinth lets modpacks download. */
  emitModrinthStrict: boolean
  emitCurseforge: boolean
  emitMcbbs: boolean
}

/** Whether the modpack only refers to a file, so that players download it. All other files are included in the modpack. */
export function isReferenced({ downloads = [], curseforge }: InstanceFile, formats: ModpackFormats): boolean {
  if (formats.emitCurseforge || formats.emitMcbbs) return !!curseforge
  return formats.emitModrinth && downloads.some((address) => isAllowInModrinthModpack(address, formats.emitModrinthStrict))
}

const EXPORTED = [...SETTINGS_FOLDERS, 'mods', 'resourcepacks', 'shaderpacks', 'options.txt', 'optionsof.txt', 'servers.dat']

/** Mods, packs and settings are selected by default, but not the player's own files, such as worlds. */
export const isUsuallyExported = (file: InstanceFile) => !isOff(file) && EXPORTED.some((name) => file.path.startsWith(name))

/** Proposes the version number of the next export: "1.2.4" after "1.2.3". */
export function getNextVersion(version: string): string {
  // The part after "+" describes the build, such as the game's version. It does not count.
  const [, start, patch, prerelease] = /^(\d+\.\d+\.)(\d+)(-[^+]+)?(\+.+)?$/.exec(version.trim()) ?? []
  if (!start) return '0.0.1'
  return start + (Number(patch) + (prerelease ? 0 : 1))
}
