import { useI18n } from 'vue-i18n'
import { InstanceModsServiceKey, InstanceResourcePacksServiceKey, InstanceSavesServiceKey, InstanceShaderPacksServiceKey } from '#shared/services/keys'
import { useNotifier } from '../shell/notifications/useNotifier.ts'
import { useService } from '../shell/services/useService.ts'
import { basename } from '../shell/util/basename.ts'

/** Helps whoever drops a file on a page that cannot take it, such as a resource pack on that of the mods. */
export function useMisplacedFiles() {
  const { t } = useI18n()
  const { notify } = useNotifier()
  const pages = [
    { service: useService(InstanceModsServiceKey), name: 'homeTabs.mods' },
    { service: useService(InstanceResourcePacksServiceKey), name: 'homeTabs.resourcePacks' },
    { service: useService(InstanceShaderPacksServiceKey), name: 'homeTabs.shaderPacks' },
    { service: useService(InstanceSavesServiceKey), name: 'homeTabs.saves' },
  ] as const

  /** Names the page that can take each file, and answers with the files that none can. */
  return async function namePages(files: string[]): Promise<string[]> {
    let rest = files
    for (const { service, name } of pages) {
      if (!rest.length) break
      const unreadable = await service.findUnreadable(rest)
      const found = rest.filter((file) => !unreadable.includes(file))
      if (found.length) notify({ level: 'error', title: found.map((file) => basename(file)).join(', '), body: t('misplacedDrop', { page: t(name) }) })
      rest = unreadable
    }
    return rest
  }
}
