import type { RuntimeVersions } from '#shared/instances/Instance'
import { getResolvedVersionHeader, isSameForgeVersion } from '#shared/versions/loaderVersions'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'

/** Returns the game and the loaders of an installed version, if they differ from those of the instance. */
export function getOtherRuntime(runtime: RuntimeVersions, version: ResolvedVersion): RuntimeVersions | undefined {
  const { minecraft, forge, neoForged, fabric, optifine, quilt, labyMod } = getResolvedVersionHeader(version)
  const found = { minecraft, forge, neoForged, fabricLoader: fabric, optifine, quiltLoader: quilt, labyMod }

  // Versions of loaders are written with and without the version of the game in front.
  const trim = (loader = '') => [`${minecraft}-`, `${minecraft}_`].reduce((text, game) => (text.startsWith(game) ? text.slice(game.length) : text), loader)
  const isSame = (name: keyof typeof found) =>
    trim(runtime[name]) === trim(found[name]) || (name === 'forge' && !!runtime.forge && !!forge && isSameForgeVersion(trim(runtime.forge), forge, minecraft))

  const different = (Object.keys(found) as (keyof typeof found)[]).filter((name) => !isSame(name))
  if (!different.length) return undefined
  return { ...runtime, ...Object.fromEntries(different.map((name) => [name, found[name]])) }
}
