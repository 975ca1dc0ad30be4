import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import type { ModpackInstanceConfig } from '#shared/modpacks/instanceConfigs'
import { waitModpackFiles } from '#shared/modpacks/waitModpackFiles'
import { InstanceInstallServiceKey, ModpackServiceKey } from '#shared/services/keys'
import type { InstallInstanceFilesOptions, InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { getFTBInstanceConfig } from '../../create/templates/getFTBInstanceConfig.ts'
import type { InstanceChange } from '../../shell/dialogs/DialogParameters.ts'
import { injection } from '../../shell/injection.ts'
import { kInstance } from '../../shell/models/useInstance.ts'
import { kInstances } from '../../shell/models/useInstances.ts'
import { kJavaContext } from '../../shell/models/useJavaContext.ts'
import { useService } from '../../shell/services/useService.ts'

/** What the instance itself becomes with another version of its modpack. */
export type InstanceEdit = Pick<ModpackInstanceConfig, 'runtime' | 'modpackVersion'> & { upstream: InstanceUpstream }

export interface PreparedChange {
  installation: InstallInstanceFilesOptions
  edit?: InstanceEdit
  updates: InstanceFileUpdate[]
}

/** Finds out what a change of the selected instance comes to, and makes it as far as the user wants. */
export function useInstanceChange() {
  const { path: selectedPath, runtime } = injection(kInstance)
  const { edit: editInstance } = injection(kInstances)
  const { all: javas } = injection(kJavaContext)
  const { openModpack } = useService(ModpackServiceKey)
  const { previewInstanceFiles, installInstanceFiles } = useService(InstanceInstallServiceKey)

  async function prepare(change: InstanceChange): Promise<PreparedChange> {
    const path = selectedPath.value
    if (change.type === 'updates') {
      const { id, files, oldFiles } = change
      return preview({ path, id, files, oldFiles })
    }
    const { upstream } = change
    if (change.type === 'ftb') {
      const [{ runtime }, files] = getFTBInstanceConfig(change.newManifest, javas.value)
      return preview({ path, files, upstream }, { runtime, modpackVersion: change.newManifest.name, upstream })
    }
    const modpack = await openModpack(change.modpack)
    const { runtime, modpackVersion } = modpack.config!
    return preview({ path: change.instancePath, files: await waitModpackFiles(modpack), upstream }, { runtime: runtime!, modpackVersion, upstream })
  }
  const preview = async (installation: InstallInstanceFilesOptions, edit?: InstanceEdit) =>
    ({ installation, edit, updates: await previewInstanceFiles(installation) })

  /** @param wanted the paths of the files that may change */
  async function apply({ installation, edit, updates }: PreparedChange, wanted: ReadonlySet<string>) {
    const { path } = installation
    if ('oldFiles' in installation) {
      const isWanted = (file: InstanceFile) => wanted.has(file.path)
      return installInstanceFiles({ ...installation, files: installation.files.filter(isWanted), oldFiles: installation.oldFiles.filter(isWanted) })
    }
    if (edit) {
      const { minecraft, forge = '', fabricLoader = '', quiltLoader = '', neoForged = '' } = edit.runtime
      // First, since an installation that is cut off goes on by itself, and would leave the mods with the loader of before.
      await editInstance({
        ...{ instancePath: path, modpackVersion: edit.modpackVersion, upstream: edit.upstream },
        runtime: { minecraft: minecraft || runtime.value.minecraft, forge, fabricLoader, quiltLoader, neoForged },
      })
    }
    const untouched = updates.map(({ file }) => file.path).filter((each) => !wanted.has(each))
    return installInstanceFiles({ ...installation, untouched })
  }

  return { prepare, apply }
}
