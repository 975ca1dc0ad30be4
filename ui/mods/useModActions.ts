import { useI18n } from 'vue-i18n'
import { BaseServiceKey, InstanceModsServiceKey } from '#shared/services/keys'
import { useFailureNotice } from '../content/useFailureNotice.ts'
import { injection } from '../shell/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'
import type { ModFile } from './ModFile.ts'
import { kInstanceMods } from './useInstanceMods.ts'

/** Long enough for the folder's watcher to see what has changed, in milliseconds. */
const SEEN = 1500

/** What can be done with the mods of the selected instance. What fails is told. */
export function useModActions() {
  const { t } = useI18n()
  const { path } = injection(kInstance)
  const { revalidate } = injection(kInstanceMods)
  const { install, uninstall, enable, disable } = useService(InstanceModsServiceKey)
  const { showItemInDirectory } = useService(BaseServiceKey)
  const watchAction = useFailureNotice()

  async function follow(files: ModFile[], change: () => Promise<unknown>) {
    await watchAction(files.length === 1 ? files[0].fileName : t('mod.mods', files.length), change())
    // Some network drives tell nobody of changes.
    setTimeout(revalidate, SEEN)
  }
  const toOptions = (files: ModFile[]) => ({ path: path.value, files: files.map((file) => file.path) })

  return {
    /** Brings in a file from elsewhere, such as another instance, in the place of others. */
    install: (file: ModFile, replaced: ModFile[]) =>
      follow([file], async () => {
        await install(toOptions([file]))
        // One of the same name is gone already.
        await uninstall(toOptions(replaced.filter(({ fileName }) => fileName !== file.fileName)))
      }),
    uninstall: (files: ModFile[]) => follow(files, () => uninstall(toOptions(files))),
    enable: (files: ModFile[]) => follow(files, () => enable(toOptions(files))),
    disable: (files: ModFile[]) => follow(files, () => disable(toOptions(files))),
    show: ({ path }: ModFile) => showItemInDirectory(path),
  }
}
