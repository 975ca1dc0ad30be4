import type { InjectionKey, Ref } from 'vue'

/** A project as the panel on the right shows it, wherever it comes from: a market, or a file on the disk. */
export interface ProjectDetail {
  /** Names the project where it comes from. */
  id: string
  /** An address, or empty. */
  icon: string
  title: string
  localizedTitle?: string
  /** One paragraph. */
  description: string
  localizedDescription?: string
  /** The description as the game formats it, when it is no plain text. */
  descriptionTextComponent?: object
  author: string
  /** Its page on the web, or empty. */
  url: string
  downloadCount: number
  follows: number
  /** The long description, as it was written elsewhere; empty when there is none, and absent until it arrives. */
  htmlContent: string | undefined
  localizedHtmlContent?: string
  categories: ProjectCategory[]
  modLoaders: string[]
  externals: ProjectLink[]
  galleries: ProjectPicture[]
  info: ProjectInfo[]
  /** Nobody works on it any more. */
  archived?: boolean
}

interface ProjectCategory {
  id: string
  /** As it is shown. */
  name: string
  /** At most one of these: a drawing as markup, the name of an icon, or the address of a picture. */
  iconHTML?: string
  icon?: string
  iconUrl?: string
}

export interface ProjectLink {
  icon: string
  name: string
  url: string
}

export interface ProjectPicture {
  title: string
  description: string
  /** Of the picture in the list. */
  url: string
  /** Of the same picture in its full size. */
  rawUrl?: string
  date?: string
}

/** One line of facts, such as the size of a file. */
export interface ProjectInfo {
  icon: string
  name: string
  value: string
  url?: string
}

/** One version of a project, or one file on the disk. */
export interface ProjectVersion {
  /** Names the version where it comes from. For a file that no market lists, its path. */
  id: string
  name: string
  /** The number of the version, or the name of its file. */
  version: string
  type: 'release' | 'beta' | 'alpha'
  installed: boolean
  /** It is installed, and switched off. */
  disabled?: boolean
  /** 0 when nobody counts. */
  downloadCount: number
  loaders: string[]
  /** The versions of the game that it suits, as text; may be empty. */
  minecraftVersion: string
  /** May be empty. */
  createdDate: string
  /** As markup that was written elsewhere. */
  changelog?: string
  changelogLoading: boolean
}

/** What the selected version needs, or cannot stand. */
export interface ProjectDependency {
  /** Names the project. */
  id: string
  icon: string
  title: string
  /** The version that would be installed; empty when none would. */
  version: string
  /** The name of its file, or what the project is. */
  description: string
  type: 'required' | 'optional' | 'incompatible' | 'embedded'
  /** The title of the project that needs it; empty when that is the one shown. */
  parent: string
  /** Where players get it when it is of another kind, and so does not come with the version; empty when no page has it. */
  page?: string
  /** Set when exactly this version is installed. */
  installedVersion?: string
  /** Set when another one is. */
  installedDifferentVersion?: string
  /** From 0 to 1 while it is being installed, otherwise -1. */
  progress: number
}

/** The version that the user looks at. Whoever fills the panel provides it, and reads it for what depends on it. */
export const kSelectedVersion: InjectionKey<Ref<ProjectVersion | undefined>> = Symbol('selectedVersion')
