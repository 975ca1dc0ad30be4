import { useI18n } from 'vue-i18n'
import { BaseServiceKey, InstanceModsServiceKey } from '#shared/services/keys'
import { useFailureNotice } from '../content/useFailureNotice.ts'
import { sortReplaced } from '../instance/content/ProjectFile.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { removeOldVersions } from '../instance/mods/removeOldVersions.ts'
import { kInstanceMods } from '../instance/mods/useInstanceMods.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'

/** Time, in ms, within which the main process usually notices a change in the folder of mods. */
const SEEN = 1500

/**
 * Actions that install, enable, disable and delete mods. The user is notified of their errors.
 * @param lacksLoader asks for a mod loader when the instance has none, as the game would ignore a new mod
 */
export function useModActions(lacksLoader?: (mod: ModFile) => Promise<true | undefined>) {
  const { t } = useI18n()
  const { path } = injection(kInstance)
  const { revalidate } = injection(kInstanceMods)
  const { install, uninstall, enable, disable } = useService(InstanceModsServiceKey)
  const { showItemInDirectory } = useService(BaseServiceKey)
  const watchAction = useFailureNotice()

  async function follow(files: ModFile[], change: () => Promise<unknown>) {
    await watchAction(files.length === 1 ? files[0].fileName : t('mod.mods', files.length), change())
    // Read the folder again, as some network drives do not report changes.
    setTimeout(revalidate, SEEN)
  }
  const toOptions = (files: ModFile[]) => ({ path: path.value, files: files.map((file) => file.path) })

  return {
    /** Installs a file from elsewhere, such as another instance, and replaces old files by it. */
    install: (file: ModFile, replaced: ModFile[] = []) =>
      follow([file], async () => {
        // An old file with the same name needs no removal, as the new one overwrites it.
        const { known, own } = sortReplaced(replaced.filter(({ fileName }) => fileName !== file.fileName))
        const [added, deleted, switchedOff] = [[file], known, own].map(toOptions)
        if (await lacksLoader?.(file)) return
        const installed = await install(added)
        if (own.length) await removeOldVersions(uninstall, added.path, switchedOff.files, installed, disable)
        if (known.length) await removeOldVersions(uninstall, added.path, deleted.files, installed)
        // The file may be disabled in the other instance, and would then be disabled here, too.
        if (!file.enabled) await enable({ path: added.path, files: installed })
      }),
    uninstall: (files: ModFile[]) => follow(files, () => uninstall(toOptions(files))),
    /** Deletes old versions of a mod after an installation, also in an instance that is no longer selected. */
    removeOld: (files: ModFile[], instancePath: string, successor: string) =>
      follow(files, () =>
        removeOldVersions(
          uninstall,
          instancePath,
          files.map(({ path }) => path),
          [successor],
        ),
      ),
    enable: (files: ModFile[]) => follow(files, () => enable(toOptions(files))),
    disable: (files: ModFile[]) => follow(files, () => disable(toOptions(files))),
    show: ({ path }: ModFile) => showItemInDirectory(path),
  }
}
