import type { CurseforgeMod } from '#shared/market/curseforge'
import type { ModrinthProject, ModrinthSearchHit } from '#shared/market/modrinth'
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import { removeFormat } from '../kit/text/parseFormattedText.ts'

/** A row on the pages for mods, packs and worlds: a project, with its files on the disk. */
export interface ProjectEntry<File extends ProjectFile = ProjectFile> {
  /** Id of the project at the market, or its name when no market knows it. */
  id: string
  /** URL of the project's icon, or empty. */
  icon: string
  /** Name without the colour codes that some packs contain. */
  title: string
  localizedTitle?: string
  author: string
  description: string
  localizedDescription?: string
  /** The project's description in the game's text format, if it is not plain text. */
  descriptionTextComponent?: object
  /** Number of downloads at the market; 0 for entries that are only known from files. */
  downloadCount: number
  followerCount: number
  /** The project's data from Modrinth, if it was found there. */
  modrinth?: ModrinthSearchHit | ModrinthProject
  curseforge?: CurseforgeMod
  modrinthProjectId?: string
  curseforgeProjectId?: number
  /** The project's files in the selected instance. */
  installed: File[]
  /** All of the project's files on the disk, including those in other instances. */
  files: File[]
  /** Whether all files in this instance are disabled. */
  disabled?: boolean
  /** Whether the project has no file for the chosen version of the game and mod loader. */
  unsupported?: boolean
}

/** Creates the entry of a project, with empty values for missing fields. */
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
