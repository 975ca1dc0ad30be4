import { until } from '@vueuse/core'
import { useI18n } from 'vue-i18n'
import { ModpackServiceKey } from '#shared/services/keys'
import { useDropHandler } from '../shell/drop/dropHandlers.ts'
import { useDialog } from '../shell/dialogs/useDialog.ts'
import { kShowingDialog } from '../shell/dialogs/useShowingDialogState.ts'
import { injection } from '../shell/models/injection.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'
import { useService } from '../shell/services/useService.ts'
import { basename } from '../shell/util/basename.ts'
import { useFailureNotice } from './useFailureNotice.ts'

/**
 * Handles files and folders that are dropped on the window while the page is open. Modpacks are offered for installation as a new
 * instance.
 * @param take called with the paths of other files. On pages without it, any zip may be a modpack, and other files are ignored
 */
export function useFileDrop(take?: (paths: string[]) => Promise<unknown>) {
  const watchAction = useFailureNotice()
  const { t } = useI18n()
  const { notify } = useNotifier()
  const { findModpacks, findWholeGames } = useService(ModpackServiceKey)
  const { show: askAboutModpack } = useDialog('HomeDropModpackDialog')
  const { current } = injection(kShowingDialog)
  async function askAboutEach([first, ...others]: string[]) {
    if (first) askAboutModpack(first)
    for (const modpack of others) {
      // Ask about one modpack at a time: wait until the dialog about the previous one has closed.
      await until(() => current.value.dialog).toBe('', { flush: 'post' })
      askAboutModpack(modpack)
    }
  }
  return useDropHandler({
    onDrop(data) {
      // Copy the list of dropped files, as the browser empties it when this handler returns.
      const files = [...data.files]
      const takeAll = async () => {
        const paths = await Promise.all(files.map(window.windowController.getPathForFile))
        // Content that was dragged from a web page has no path.
        const present = paths.filter(Boolean)
        const modpacks = await findModpacks(present)
        const games = await findWholeGames(present.filter((path) => !modpacks.includes(path)))
        const others = present.filter((path) => !modpacks.includes(path) && !games.includes(path))
        if (games.length) {
          const body = t('wholeGameDrop', { action: t('setting.migrateFromOther'), kind: t('instances.addVanilla') })
          // The text explains how to import a whole game folder. The user needs it for longer than a few seconds.
          notify({ level: 'error', title: games.map((path) => basename(path)).join(', '), body, isLasting: true, isOutdated: () => false })
        }
        void askAboutEach(take ? modpacks : [...modpacks, ...others.filter((path) => /\.zip$/i.test(path))])
        if (others.length) await take?.(others)
      }
      void watchAction(files.map(({ name }) => name).join(', '), takeAll())
    },
  })
}
