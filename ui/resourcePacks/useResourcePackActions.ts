import { BaseServiceKey, InstanceResourcePacksServiceKey } from '#shared/services/keys'
import type { ProjectEntry } from '../content/ProjectEntry.ts'
import { useFailureNotice } from '../content/useFailureNotice.ts'
import type { ResourcePackFile } from '../instance/content/ResourcePackFile.ts'
import { kInstanceResourcePacks } from '../instance/content/useInstanceResourcePacks.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'

/** Actions on the resource packs of the selected instance. Their errors are shown to the user. */
export function useResourcePackActions() {
  const { path } = injection(kInstance)
  const { enabled, insert, enable, disable } = injection(kInstanceResourcePacks)
  const { uninstall } = useService(InstanceResourcePacksServiceKey)
  const { showItemInDirectory } = useService(BaseServiceKey)
  const watchAction = useFailureNotice()

  return {
    /** Moves a resource pack to the position of another one. Both are given by the ids of their entries. */
    move(id: string, targetId: string) {
      const [from, to] = [id, targetId].map((id) => enabled.value.findIndex((pack) => pack.id === id))
      if (from !== -1 && to !== -1 && from !== to) void watchAction(enabled.value[from].name, insert(from, to))
    },
    setEnabled: (pack: ResourcePackFile, isEnabled: boolean) => watchAction(pack.name, isEnabled ? enable([pack]) : disable([pack])),
    /** Disables a resource pack in the game, and deletes its file. */
    remove(pack: ResourcePackFile) {
      const run = async () => {
        await disable([pack])
        await uninstall({ path: path.value, files: [pack.path] })
      }
      return watchAction(pack.name, run())
    },
    show: ({ installed }: ProjectEntry<ResourcePackFile>) => showItemInDirectory(installed[0].path),
  }
}
