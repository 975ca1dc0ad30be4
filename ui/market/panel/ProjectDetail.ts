import type { InjectionKey, Ref } from 'vue'

export interface ProjectDetail {
  /** Id of the project at the market, or of its row in the list of files. */
  id: string
  /** URL of the project's icon, or empty. */
  icon: string
  title: string
  localizedTitle?: string
  /** Short description of the project. */
  description: string
  localizedDescription?: string
  /** The project's description in the game's text format, if it is not plain text. */
  descriptionTextComponent?: object
  author: string
  /** URL of the project's web page, or empty. */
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
  /** The category's icon. At most one of these is set: SVG markup, the name of an icon, or the URL of a picture. */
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
  /** URL of the small picture in the gallery. */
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
  /** Number of downloads; 0 when unknown. */
  downloadCount: number
  loaders: string[]
  /** Versions of the game that run this version of the project, as text. May be empty. */
  minecraftVersion: string
  /** Date of publication in ISO 8601. May be empty. */
  createdDate: string
  /** Changelog as untrusted HTML. */
  changelog?: string
  changelogLoading: boolean
}

/** A dependency of the selected version, or an incompatible project. */
export interface ProjectDependency {
  /** Id of the project at the market. */
  id: string
  icon: string
  title: string
  /** Name of the dependency's version that would be installed; empty when there is none. */
  version: string
  /** File name of the dependency, or description of its project. */
  description: string
  type: 'required' | 'optional' | 'incompatible' | 'embedded'
  /** Title of the project that needs the dependency; empty if that is the shown project itself. */
  parent: string
  /**
   * Path of the page on which the user can install a dependency of another kind, as that does not come with the version. Empty
   * when there is no such page.
   */
  page?: string
  /** Installed version of the dependency, if it is the same as `version`. */
  installedVersion?: string
  /** Installed version of the dependency, if it is not `version`. */
  installedDifferentVersion?: string
  /** Progress of the dependency's installation from 0 to 1, or -1 when none is running. */
  progress: number
}

/** The version that is selected in the panel of a project. The panel's parent provides it, and loads the data for it. */
export const kSelectedVersion: InjectionKey<Ref<ProjectVersion | undefined>> = Symbol('selectedVersion')
