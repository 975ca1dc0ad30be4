import type { SearchModel } from '../../content/useSearchModel.ts'
import { getRunningLoaders } from '../GameFit.ts'

/** The loaders of which a mod must name one to be found: the one that is looked for, and those whose mods it runs too. */
export const getSearchedLoaders = ({ gameVersion, modLoaders }: Pick<SearchModel, 'gameVersion' | 'modLoaders'>) =>
  getRunningLoaders({ minecraft: gameVersion.value, loaders: modLoaders.value })
