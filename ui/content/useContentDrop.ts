import { useI18n } from 'vue-i18n'
import type { InstanceContentServiceMethods } from '#shared/services/InstanceContentService'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'
import { basename } from '../shell/util/basename.ts'
import { useFileDrop } from './useFileDrop.ts'

/**
 * Installs dropped files into a content folder of the selected instance. A notice lists those that the game cannot use there.
 * @param use called with the paths of the installed files
 */
export function useContentDrop(
  { findUnreadable, install }: Pick<InstanceContentServiceMethods, 'findUnreadable' | 'install'>,
  use?: (installed: string[]) => Promise<unknown>,
) {
  const { t } = useI18n()
  const { path } = injection(kInstance)
  const { notify } = useNotifier()
  return useFileDrop(async (dropped) => {
    const instance = path.value
    const unreadable = await findUnreadable(dropped)
    if (unreadable.length) notify({ level: 'error', title: unreadable.map((file) => basename(file)).join(', '), body: t('unreadableDrop') })
    const files = dropped.filter((file) => !unreadable.includes(file))
    if (!files.length) return
    const installed = await install({ path: instance, files })
    if (instance === path.value) await use?.(installed)
  })
}
