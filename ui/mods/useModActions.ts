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

  const createAction = (change: typeof enable) => (files: ModFile[]) => {
    const title = files.length === 1 ? files[0].fileName : t('mod.mods', files.length)
    const run = async () => {
      await change({ path: path.value, files: files.map((file) => file.path) })
      // Some network drives tell nobody of changes.
      setTimeout(revalidate, SEEN)
    }
    return watchAction(title, run())
  }

  return {
    /** Brings in files from elsewhere, such as another instance. */
    install: createAction(async (options) => void (await install(options))),
    uninstall: createAction(uninstall),
    enable: createAction(enable),
    disable: createAction(disable),
    show: ({ path }: ModFile) => showItemInDirectory(path),
  }
}
