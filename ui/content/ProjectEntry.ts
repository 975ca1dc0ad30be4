import type { CurseforgeMod } from '#shared/market/curseforge'
import type { ModrinthProject, ModrinthSearchHit } from '#shared/market/modrinth'
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import { removeFormat } from '../kit/text/parseFormattedText.ts'

/** One row of the mods page and its siblings: a project with the files of it that are on the disk. */
export interface ProjectEntry<File extends ProjectFile = ProjectFile> {
  /** Names the project where the entry comes from: a market's id, or a name when no market is known. */
  id: string
  /** An address, or empty. */
  icon: string
  /** Without the colours that some packs have in their names. */
  title: string
  /** The name in the user's language. */
  localizedTitle?: string
  author: string
  description: string
  localizedDescription?: string
  /** The description as the game formats it, when it is no plain text. */
  descriptionTextComponent?: object
  /** Counted by the markets; 0 for what is known only from the disk. */
  downloadCount: number
  followerCount: number
  /** What the market itself has told, when the entry comes from there. */
  modrinth?: ModrinthSearchHit | ModrinthProject
  curseforge?: CurseforgeMod
  modrinthProjectId?: string
  curseforgeProjectId?: number
  /** The files in this instance. */
  installed: File[]
  /** All files on the disk, those in other instances too. */
  files: File[]
  /** Whether the game leaves out what is installed. */
  disabled?: boolean
  /** Whether the project has nothing for the game version and the mod loader that are looked for. */
  unsupported?: boolean
}

/** Fills up an entry that is known only from its files. */
export const createLocalEntry = <File extends ProjectFile>(
  entry: Pick<ProjectEntry<File>, 'id' | 'title'> & Partial<ProjectEntry<File>>,
): ProjectEntry<File> => ({
  icon: '',
  author: '',
  description: '',
  downloadCount: 0,
  followerCount: 0,
  installed: [],
  files: [],
  ...entry,
  title: removeFormat(entry.title),
})
