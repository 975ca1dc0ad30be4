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

/** The name of the version that an instance wants, for when it is not installed. */
export function composeVersionId(runtime: RuntimeVersions): string {
  const loaders = LOADERS.map(([prefix, loader]) => (runtime[loader] ? prefix + runtime[loader] : ''))
  return runtime.minecraft + loaders.join('')
}
