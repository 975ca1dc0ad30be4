/*
 * Turns the selected local filter into a predicate over the rows of the mod list. It joins the
 * results of the compatibility, upgrade, cleanup and dependency checks, and without a filter every
 * row passes.
 */
import { computed } from 'vue'
import type { ProjectEntry } from '../content/ProjectEntry.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { kInstanceMods } from '../instance/mods/useInstanceMods.ts'
import { injection } from '../shell/models/injection.ts'
import type { ModFilter } from './listMods.ts'
import { kModDependenciesCheck } from './maintenance/useModDependenciesCheck.ts'
import { kModLibCleaner } from './maintenance/useModLibCleaner.ts'
import { kModUpgrade } from './maintenance/useModUpgrade.ts'
import { kModsSearch } from './useModsSearch.ts'

export function useModFilter() {
  const { localFilter } = injection(kModsSearch)
  const { compatibility } = injection(kInstanceMods)
  const { plans } = injection(kModUpgrade)
  const { unusedMods } = injection(kModLibCleaner)
  const { installation } = injection(kModDependenciesCheck)

  return computed(() => {
    const unused = new Set(unusedMods.value.map(({ path }) => path))
    const requiring = new Set(installation.value.map(({ requiredBy }) => requiredBy.path))
    const rules: Record<ModFilter, (entry: ProjectEntry<ModFile>) => boolean> = {
      disabledOnly: ({ disabled }) => !!disabled,
      // Looser than a definite failure, as "maybe" counts too. Only the first installed file is
      // judged; without one the lookup finds nothing and the row is hidden.
      incompatibleOnly: ({ installed: [file] }) => !!compatibility.value[file?.modId]?.some(({ compatible }) => compatible !== true),
      unusedOnly: ({ installed: [file] }) => unused.has(file?.path),
      dependenciesInstallOnly: ({ installed: [file] }) => requiring.has(file?.path),
      // Plans are keyed by row id, unlike the two sets of paths above. They are read when the
      // predicate runs, not when it is created.
      hasUpdateOnly: ({ id }) => plans.value.has(id),
    }
    return localFilter.value ? rules[localFilter.value] : () => true
  })
}
