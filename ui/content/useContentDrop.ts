import { useI18n } from 'vue-i18n'
import type { InstanceContentServiceMethods } from '#shared/services/InstanceContentService'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'
import { basename } from '../shell/util/basename.ts'
import { useFileDrop } from './useFileDrop.ts'
import { useMisplacedFiles } from './useMisplacedFiles.ts'

/**
 * Puts what is dropped on the window into a content folder of the selected instance. What the game could not read stays out,
 * and is named.
 *
 * @param use gets the paths that the others have there
 */
export function useContentDrop(
  { findUnreadable, install }: Pick<InstanceContentServiceMethods, 'findUnreadable' | 'install'>,
  use?: (installed: string[]) => Promise<unknown>,
) {
  const { t } = useI18n()
  const { path } = injection(kInstance)
  const { notify } = useNotifier()
  const namePages = useMisplacedFiles()
  return useFileDrop(async (dropped) => {
    const instance = path.value
    const unreadable = await findUnreadable(dropped)
    const unknown = await namePages(unreadable)
    if (unknown.length) notify({ level: 'error', title: unknown.map((file) => basename(file)).join(', '), body: t('unreadableDrop') })
    const files = dropped.filter((file) => !unreadable.includes(file))
    if (!files.length) return
    const installed = await install({ path: instance, files })
    if (instance === path.value) await use?.(installed)
  })
}
