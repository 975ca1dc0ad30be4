import { useI18n } from 'vue-i18n'
import { BaseServiceKey, InstanceModsServiceKey } from '#shared/services/keys'
import { useFailureNotice } from '../content/useFailureNotice.ts'
import { sortReplaced } from '../instance/content/ProjectFile.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { removeOldVersions } from '../instance/mods/removeOldVersions.ts'
import { kInstanceMods } from '../instance/mods/useInstanceMods.ts'
import { useInstallModRuntime } from '../market/installing/installModRuntime.ts'
import { isRuntimeWithoutLoader } from '../market/loaders.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { ExplainedFailure } from '../shell/notifications/ExplainedFailure.ts'
import { useService } from '../shell/services/useService.ts'

/** Long enough for the folder's watcher to see what has changed, in milliseconds. */
const SEEN = 1500

/** What can be done with the mods of the selected instance. What fails is told. */
export function useModActions() {
  const { t } = useI18n()
  const { path, runtime } = injection(kInstance)
  const { revalidate } = injection(kInstanceMods)
  const { install, uninstall, enable, disable } = useService(InstanceModsServiceKey)
  const { showItemInDirectory } = useService(BaseServiceKey)
  const watchAction = useFailureNotice()
  const installRuntime = useInstallModRuntime()

  async function follow(files: ModFile[], change: () => Promise<unknown>) {
    await watchAction(files.length === 1 ? files[0].fileName : t('mod.mods', files.length), change())
    // Some network drives tell nobody of changes.
    setTimeout(revalidate, SEEN)
  }
  const toOptions = (files: ModFile[]) => ({ path: path.value, files: files.map((file) => file.path) })

  /** Without one, the game would pass over the mod. */
  async function giveLoader({ modLoaders }: ModFile) {
    const versions = runtime.value
    if (!isRuntimeWithoutLoader(versions) || (await installRuntime(path.value, versions, modLoaders))) return
    throw new ExplainedFailure('mod.modloaderSelectNotSupported', { modloader: modLoaders.join(', '), minecraft: versions.minecraft })
  }

  return {
    /** Brings in a file from elsewhere, such as another instance, in the place of others. */
    install: (file: ModFile, replaced: ModFile[] = []) =>
      follow([file], async () => {
        // One of the same name is gone by then.
        const { known, own } = sortReplaced(replaced.filter(({ fileName }) => fileName !== file.fileName))
        const [added, deleted, switchedOff] = [[file], known, own].map(toOptions)
        await giveLoader(file)
        const installed = await install(added)
        if (own.length) await removeOldVersions(uninstall, added.path, switchedOff.files, installed, disable)
        if (known.length) await removeOldVersions(uninstall, added.path, deleted.files, installed)
        // It may be switched off where it comes from.
        if (!file.enabled) await enable({ path: added.path, files: installed })
      }),
    uninstall: (files: ModFile[]) => follow(files, () => uninstall(toOptions(files))),
    /** Another instance may have been selected since the new file was asked for. */
    removeOld: (files: ModFile[], instancePath: string, successor: string) =>
      follow(files, () => removeOldVersions(uninstall, instancePath, files.map(({ path }) => path), [successor])),
    enable: (files: ModFile[]) => follow(files, () => enable(toOptions(files))),
    disable: (files: ModFile[]) => follow(files, () => disable(toOptions(files))),
    show: ({ path }: ModFile) => showItemInDirectory(path),
  }
}
