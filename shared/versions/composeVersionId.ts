import type { RuntimeVersions } from '../instances/Instance.ts'

const LOADERS = [
  ['-forge', 'forge'],
  ['-liteloader', 'liteloader'],
  ['-fabric', 'fabricLoader'],
  ['-optifine_', 'optifine'],
  ['-quilt', 'quiltLoader'],
  ['-neoforged', 'neoForged'],
  ['-labymod', 'labyMod'],
] as const

/** Id for the version that an instance needs, if no such version is installed. */
export function composeVersionId(runtime: RuntimeVersions): string {
  const loaders = LOADERS.map(([prefix, loader]) => (runtime[loader] ? prefix + runtime[loader] : ''))
  return runtime.minecraft + loaders.join('')
}
