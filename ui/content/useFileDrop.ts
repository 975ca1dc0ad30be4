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
 * Takes files and folders that are dropped on the window, for as long as the page is there. What cannot be taken is told.
 * A modpack becomes a game of its own, whichever page is open, once the user has said so.
 *
 * @param take gets their paths. A page without a use for files leaves it out: there, any zip may be a modpack, and all else is ignored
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
      // The one before it becomes a game first, or does not. The dialogs have to notice that they were closed.
      await until(() => current.value.dialog).toBe('', { flush: 'post' })
      askAboutModpack(modpack)
    }
  }
  return useDropHandler({
    onDrop(data) {
      // The list is empty as soon as this returns.
      const files = [...data.files]
      const takeAll = async () => {
        const paths = await Promise.all(files.map(window.windowController.getPathForFile))
        // What was dragged out of another page lies nowhere.
        const present = paths.filter(Boolean)
        const modpacks = await findModpacks(present)
        const games = await findWholeGames(present.filter((path) => !modpacks.includes(path)))
        const others = present.filter((path) => !modpacks.includes(path) && !games.includes(path))
        if (games.length) {
          const body = t('wholeGameDrop', { action: t('setting.migrateFromOther'), kind: t('instances.addVanilla') })
          // Whoever follows it needs it for longer than a few seconds.
          notify({ level: 'error', title: games.map((path) => basename(path)).join(', '), body, isLasting: true, isOutdated: () => false })
        }
        void askAboutEach(take ? modpacks : [...modpacks, ...others.filter((path) => /\.zip$/i.test(path))])
        if (others.length) await take?.(others)
      }
      void watchAction(files.map(({ name }) => name).join(', '), takeAll())
    },
  })
}
