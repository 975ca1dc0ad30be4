import type { InjectionKey, Ref } from 'vue'

export interface ProjectDetail {
  /** Id at the market, or in the list of files. */
  id: string
  /** URL, or empty. */
  icon: string
  title: string
  localizedTitle?: string
  /** Short description of one paragraph. */
  description: string
  localizedDescription?: string
  /** Description in the game's text format, if it is not plain text. */
  descriptionTextComponent?: object
  author: string
  /** URL of the web page, or empty. */
  url: string
  downloadCount: number
  follows: number
  /** Long description as untrusted HTML. Empty when there is none, undefined until it is loaded. */
  htmlContent: string | undefined
  localizedHtmlContent?: string
  categories: ProjectCategory[]
  modLoaders: string[]
  externals: ProjectLink[]
  galleries: ProjectPicture[]
  info: ProjectInfo[]
  archived?: boolean
}

interface ProjectCategory {
  id: string
  name: string
  /** At most one of these is set: SVG markup, the name of an icon, or the URL of a picture. */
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
  /** URL of the picture in the list. */
  url: string
  /** URL of the picture in full size. */
  rawUrl?: string
  date?: string
}

export interface ProjectInfo {
  icon: string
  name: string
  value: string
  url?: string
}

/** A version of a project, or a file on the disk. */
export interface ProjectVersion {
  /** Id of the version at the market, or the path of a file that the market does not list. */
  id: string
  name: string
  /** Version number, or file name. */
  version: string
  type: 'release' | 'beta' | 'alpha'
  installed: boolean
  /** Whether the version is installed, but disabled. */
  disabled?: boolean
  /** 0 when unknown. */
  downloadCount: number
  loaders: string[]
  /** Suitable versions of the game, as text. May be empty. */
  minecraftVersion: string
  /** Date of publication. May be empty. */
  createdDate: string
  /** Untrusted HTML. */
  changelog?: string
  changelogLoading: boolean
}

/** A dependency of the selected version, or an incompatible project. */
export interface ProjectDependency {
  /** Id of the project at the market. */
  id: string
  icon: string
  title: string
  /** Name of the version that would be installed; empty when there is none. */
  version: string
  /** File name, or description of the project. */
  description: string
  type: 'required' | 'optional' | 'incompatible' | 'embedded'
  /** Title of the project that depends on it; empty for the shown project. */
  parent: string
  /** Page on which the user can install a project of another kind, as that does not come with the version. Empty when there is none. */
  page?: string
  /** The installed version, if it is the one to install. */
  installedVersion?: string
  /** The installed version, if it is another one. */
  installedDifferentVersion?: string
  /** Progress of the installation from 0 to 1, or -1 when none is running. */
  progress: number
}

/** The panel's parent provides the selected version, and loads the data for it. */
export const kSelectedVersion: InjectionKey<Ref<ProjectVersion | undefined>> = Symbol('selectedVersion')
