import type { SearchModel } from '../../content/useSearchModel.ts'
import { getRunningLoaders } from '../GameFit.ts'

/** Mod loaders of which a search result has to support one: the chosen loader, and others whose mods it also runs. */
export const getSearchedLoaders = ({ gameVersion, modLoaders }: Pick<SearchModel, 'gameVersion' | 'modLoaders'>) =>
  getRunningLoaders({ minecraft: gameVersion.value, loaders: modLoaders.value })
