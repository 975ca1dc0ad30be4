import { BuiltinImages } from '../../kit/BuiltinImages.ts'
import { SEPARATOR } from '../../shell/util/basename.ts'
import type { ResourcePackFile } from './ResourcePackFile.ts'

const FOLDER = 'file/'

/** What names a pack: how the options do since 1.13, and where it lies, if it has a file. */
export type PackReference = Pick<ResourcePackFile, 'id' | 'path'>

/** How the game's options name a pack. Before 1.13 they have the bare names of the files. */
export const toOption = ({ id, path }: PackReference, minecraft: string) => (path && /^1\.(\d|1[0-2])(\D|$)/.test(minecraft) ? id.slice(FOLDER.length) : id)

/** These are always on, whatever the options say. */
export const isFixedPack = ({ id }: Pick<ResourcePackFile, 'id'>) => ['vanilla', 'fabric', 'mod_resources', 'file/mod_resources'].includes(id)

/**
 * The packs that are on, in the order of the options. Some are not among the files: they come with the game or with a mod, or
 * their file has gone or cannot be read. The game knows what to do with them, so they keep their names.
 *
 * @param folder where the files of packs lie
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
