import { BaseServiceKey, InstanceShaderPacksServiceKey } from '#shared/services/keys'
import type { ProjectEntry } from '../content/ProjectEntry.ts'
import { useFailureNotice } from '../content/useFailureNotice.ts'
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import { kInstanceShaderPacks } from '../instance/content/useInstanceShaderPacks.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'
import { basename } from '../shell/util/basename.ts'

/** Actions on the shader packs of the selected instance. Their errors are shown to the user. */
export function useShaderPackActions() {
  const { path } = injection(kInstance)
  const { select } = injection(kInstanceShaderPacks)
  const { uninstall } = useService(InstanceShaderPacksServiceKey)
  const { showItemInDirectory } = useService(BaseServiceKey)
  const watchAction = useFailureNotice()

  return {
    /** Deletes a shader pack. If the game uses it, the game's choice is reset first. */
    remove(pack: ProjectFile) {
      const run = async () => {
        if (pack.enabled) await select()
        await uninstall({ path: path.value, files: [pack.path] })
      }
      return watchAction(basename(pack.path), run())
    },
    show: ({ installed }: ProjectEntry) => showItemInDirectory(installed[0].path),
  }
}
