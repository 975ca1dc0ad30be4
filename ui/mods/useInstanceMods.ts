import type { InjectionKey, Ref } from 'vue'
import type { ModFile, ModLoaderName } from './ModFile.ts'

export const kInstanceMods: InjectionKey<InstanceMods> = Symbol('instance-mods')

/** Whether what an instance has meets one need of a mod. "maybe" when it misses narrowly, or nobody can tell. */
export type Compatibility = boolean | 'maybe'

export interface DependencyCheck {
  modId: string
  optional?: boolean
  compatible: Compatibility
  requirements: string | string[]
  /** What the instance has; empty when it lacks the mod. */
  version: string
}

/** The mods of the selected instance, and whether they get along. */
export interface InstanceMods {
  mods: Ref<ModFile[]>
  enabledMods: Ref<ModFile[]>
  /** The loaders whose lists of needs count, the first that a mod has. */
  allowLoaders: Ref<ModLoaderName[]>
  /** All ids that the game, its loader, its Java and the enabled mods answer to, with their versions. */
  provideRuntime: Ref<Record<string, string>>
  /** By the ids of the enabled mods. */
  compatibility: Ref<Record<string, DependencyCheck[]>>
  incompatible: Ref<boolean>
  /** The enabled mods that are there more than once, by their ids. */
  conflicted: Ref<Record<string, ModFile[]>>
  /** By the ids of the mods, and by the names of their files. */
  modsIconsMap: Ref<Record<string, string>>
  isValidating: Ref<boolean>
  error: Ref<unknown>
  revalidate(): void
}
