/*
 * Turns the versions of an instance or a version header into a computed list of names, icons and
 * texts in a fixed order, without the entries whose version is missing or empty.
 */
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { VersionHeader } from '#shared/versions/VersionHeader'
import { BuiltinImages } from '../../kit/BuiltinImages.ts'

export function useRuntimeItems(runtime: MaybeRefOrGetter<RuntimeVersions | VersionHeader>) {
  return computed(() => {
    // Unwrapped inside the computed, so that the list follows a ref or getter. Fields that only
    // the other type has are undefined here.
    const versions: Partial<RuntimeVersions & VersionHeader> = toValue(runtime)
    const { minecraft, forge, fabricLoader, fabric, quiltLoader, quilt, optifine, neoForged } = versions
    return [
      { name: 'Minecraft', icon: BuiltinImages.minecraft, text: minecraft },
      { name: 'Forge', icon: BuiltinImages.forge, text: forge },
      { name: 'Fabric', icon: BuiltinImages.fabric, text: fabricLoader ?? fabric },
      { name: 'Quilt', icon: BuiltinImages.quilt, text: quiltLoader ?? quilt },
      { name: 'OptiFine', icon: BuiltinImages.optifine, text: optifine },
      { name: 'NeoForge', icon: BuiltinImages.neoForged, text: neoForged },
    ].filter((item): item is { name: string; icon: string; text: string } => !!item.text)
  })
}
