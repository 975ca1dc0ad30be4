import { BuiltinImages } from '../../kit/BuiltinImages.ts'
import { SEPARATOR } from '../../shell/util/basename.ts'
import type { ResourcePackFile } from './ResourcePackFile.ts'

const FOLDER = 'file/'

/** Identifies a resource pack: by its name in the options of Minecraft 1.13 and later, and by the path of its file, if it has one. */
export type PackReference = Pick<ResourcePackFile, 'id' | 'path'>

/** Returns the name of a resource pack in the game's options. Before Minecraft 1.13, that is the name of the file without "file/". */
export const toOption = ({ id, path }: PackReference, minecraft: string) => (path && /^1\.(\d|1[0-2])(\D|$)/.test(minecraft) ? id.slice(FOLDER.length) : id)

/** Whether the game always uses this resource pack, even if its options do not contain it. */
export const isFixedPack = ({ id }: Pick<ResourcePackFile, 'id'>) => ['vanilla', 'fabric', 'mod_resources', 'file/mod_resources'].includes(id)

/**
 * Returns the enabled packs, in the order of the options. Some have no readable file: they belong to the game or to a mod, or their file is
 * missing or damaged. They keep their names in the options, as the game can handle them.
 * @param folder path of the folder with the files of resource packs
 */
export function listEnabledPacks(options: string[], files: ResourcePackFile[], folder: string, defaultDescription: string): ResourcePackFile[] {
  const byId = new Map(files.map((file) => [file.id, file]))
  const packs = options.map((option) => byId.get(option) ?? byId.get(FOLDER + option) ?? createPlaceholder(option, folder, defaultDescription))
  return packs.filter(({ id }, index) => packs.findIndex((pack) => pack.id === id) === index)
}

function createPlaceholder(option: string, folder: string, defaultDescription: string): ResourcePackFile {
  const isGame = option === 'vanilla'
  const id = option.endsWith('.zip') && !option.startsWith(FOLDER) ? FOLDER + option : option
  const isFile = id.startsWith(FOLDER) && !isFixedPack({ id })
  return {
    id,
    name: isGame ? 'Minecraft' : id,
    acceptingRange: isGame ? '[*]' : 'unknown',
    icon: isGame ? BuiltinImages.minecraft : '',
    description: isGame ? defaultDescription : '',
    enabled: true,
    path: isFile ? folder + SEPARATOR + id.slice(FOLDER.length) : '',
    version: '',
    hash: '',
    size: 0,
    mtime: 0,
    pack_format: 0,
  }
}
