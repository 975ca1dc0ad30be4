import { watch } from 'vue'
import { useI18n } from 'vue-i18n'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { InstanceInstallServiceKey } from '#shared/services/keys'
import { kInstanceFiles } from '../../instance/useInstanceFiles.ts'
import { getCached, kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { kInstance } from '../../shell/models/useInstance.ts'
import { useNotifier } from '../../shell/notifications/useNotifier.ts'
import { useService } from '../../shell/services/useService.ts'
import { basename } from '../../shell/util/basename.ts'
import { useCurseforgeProject } from '../projects.ts'
import { getFilePage } from './getFilePage.ts'

const MANY = 5

/** Names of the pages that install files into these folders, as keys of texts. All other files belong to the mods page. */
const PAGES: Record<string, string> = { resourcepacks: 'homeTabs.resourcePacks', shaderpacks: 'homeTabs.shaderPacks' }

/** Shows which files of the selected instance could not be downloaded, until the user ignores them or has added them. */
export function useMissingFilesNotice() {
  const { t } = useI18n()
  const { notify } = useNotifier()
  const { name } = injection(kInstance)
  const { instanceInstallStatus: status, unresolvedFiles } = injection(kInstanceFiles)
  const { dismissUnresolvedFiles } = useService(InstanceInstallServiceKey)
  const cache = injection(kFetchCacheConfig)

  /**
   * Returns a link to the web page of the first missing file from CurseForge, where authors can withhold files from launchers.
   * Once the user has added this file, the notice links to the next one.
   */
  function leadToPage(files: InstanceFile[]) {
    const file = files.find(({ curseforge }) => curseforge)
    if (!file) return undefined
    const { projectId, fileId } = file.curseforge!
    const [folder = ''] = file.path.split('/')
    let page = getFilePage(projectId, fileId)
    const learnPage = async () => (page = getFilePage(projectId, fileId, await getCached(useCurseforgeProject(projectId), cache)))
    learnPage().catch(() => {})
    return {
      hint: t('instanceInstallSkip.byHand', { file: basename(file.path, '/'), page: t(PAGES[folder] ?? 'homeTabs.mods') }),
      operation: { text: new URL(page).hostname, icon: 'open_in_new', handler: () => void window.open(page, 'browser') },
    }
  }

  watch(unresolvedFiles, (files) => {
    const instance = status.value?.instance
    if (!files.length || !instance) return
    const names = files.slice(0, MANY).map((file) => file.path)
    const way = leadToPage(files)
    notify({
      level: 'warning',
      title: `${name.value} • ${t('errors.InstalledWithout')}`,
      // Replaces the notice of an installation that failed a moment ago.
      topic: `installInstance ${instance}`,
      isLasting: true,
      // The notice disappears when the user selects another instance, and is shown again when they come back.
      isOutdated: () => status.value?.instance !== instance || unresolvedFiles.value.length === 0,
      body: [...names, ...(files.length > MANY ? ['…'] : []), ...(way ? [way.hint] : [])].join('\n'),
      operations: [...(way ? [way.operation] : []), { text: t('instanceInstallSkip.ignore'), handler: () => void dismissUnresolvedFiles(instance) }],
    })
  })
}
