import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { VersionHeader } from '#shared/versions/VersionHeader'
import { BuiltinImages } from '../../kit/BuiltinImages.ts'

/** The game and its loaders with their versions, each with its picture. */
export function useRuntimeItems(runtime: MaybeRefOrGetter<RuntimeVersions | VersionHeader>) {
  return computed(() => {
    const versions: Partial<RuntimeVersions & VersionHeader> = toValue(runtime)
    const { minecraft, forge, fabricLoader, fabric, quiltLoader, quilt, optifine, neoForged } = versions
    return [
      { icon: BuiltinImages.minecraft, text: minecraft },
      { icon: BuiltinImages.forge, text: forge },
      { icon: BuiltinImages.fabric, text: fabricLoader ?? fabric },
      { icon: BuiltinImages.quilt, text: quiltLoader ?? quilt },
      { icon: BuiltinImages.optifine, text: optifine },
      { icon: BuiltinImages.neoForged, text: neoForged },
    ].filter((item): item is { icon: string; text: string } => !!item.text)
  })
}
