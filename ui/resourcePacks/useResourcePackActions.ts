import { BaseServiceKey, InstanceResourcePacksServiceKey } from '#shared/services/keys'
import type { ProjectEntry } from '../content/ProjectEntry.ts'
import { useFailureNotice } from '../content/useFailureNotice.ts'
import type { ResourcePackFile } from '../instance/content/ResourcePackFile.ts'
import { kInstanceResourcePacks } from '../instance/content/useInstanceResourcePacks.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'

type Pack = Pick<ProjectEntry<ResourcePackFile>, 'title' | 'installed'>

/** What the user can do with the resource packs of the selected instance. What fails is told. */
export function useResourcePackActions() {
  const { path } = injection(kInstance)
  const { enabled, insert, enable, disable } = injection(kInstanceResourcePacks)
  const { uninstall } = useService(InstanceResourcePacksServiceKey)
  const { showItemInDirectory } = useService(BaseServiceKey)
  const watchAction = useFailureNotice()

  return {
    /** Puts a pack in the place of another. Both are known by the ids of their entries. */
    move(id: string, targetId: string) {
      const [from, to] = [id, targetId].map((id) => enabled.value.findIndex((pack) => pack.id === id))
      if (from !== -1 && to !== -1 && from !== to) void watchAction(enabled.value[from].name, insert(from, to))
    },
    setEnabled: ({ title, installed }: Pack, isEnabled: boolean) =>
      watchAction(title, isEnabled ? enable(installed) : disable(installed)),
    /** Takes the pack out of the game's order and off the disk. */
    remove({ title, installed }: Pack) {
      const files = installed.map(({ path }) => path).filter(Boolean)
      const run = async () => {
        await disable(installed)
        await uninstall({ path: path.value, files })
      }
      return watchAction(title, run())
    },
    show: ({ installed }: Pack) => showItemInDirectory(installed[0].path),
  }
}
