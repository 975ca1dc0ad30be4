import { watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { InstanceInstallServiceKey } from '#shared/services/keys'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'
import { useService } from '../shell/services/useService.ts'
import { kInstanceFiles } from './useInstanceFiles.ts'

/** So many names tell enough. */
const MANY = 5

/** Tells which files of the selected instance no source could supply, until the user ignores it. */
export function useMissingFilesNotice() {
  const { t } = useI18n()
  const { notify } = useNotifier()
  const { name } = injection(kInstance)
  const { instanceInstallStatus: status, unresolvedFiles } = injection(kInstanceFiles)
  const { dismissUnresolvedFiles } = useService(InstanceInstallServiceKey)

  watch(unresolvedFiles, (files) => {
    const instance = status.value?.instance
    if (!files.length || !instance) return
    const names = files.slice(0, MANY).map((file) => file.path)
    notify({
      level: 'warning',
      title: `${name.value} • ${t('errors.InstalledWithout')}`,
      // It may follow a try that has failed a moment ago.
      topic: `installInstance ${instance}`,
      isLasting: true,
      // Whoever comes back to the game is told anew.
      isOutdated: () => status.value?.instance !== instance || unresolvedFiles.value.length === 0,
      body: [...names, ...(files.length > MANY ? ['…'] : [])].join('\n'),
      operations: [{ text: t('instanceInstallSkip.ignore'), handler: () => void dismissUnresolvedFiles(instance) }],
    })
  })
}
