import { useI18n } from 'vue-i18n'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { composeVersionId } from '#shared/versions/composeVersionId'
import { useNotifier } from '../../shell/notifications/useNotifier.ts'

/** News of tasks come a moment later than the answers of services. */
const NEWS_OF_TASKS = 1000

/** Tells the user why something could not be installed. */
export function useInstallFailure() {
  const { t } = useI18n()
  const { notify } = useNotifier()

  return (error: unknown, runtime: RuntimeVersions) => {
    console.error(error)
    if ((error as { code?: string }).code === 'EPERM') {
      notify({
        level: 'error',
        title: t('installPermission.title'),
        body: t('installPermission.body'),
      })
      return
    }
    // A task that failed is told with its name. While that is shown, this adds nothing and is dropped.
    const id = composeVersionId(runtime)
    const title = t('installVersion.name', { id })
    setTimeout(() => notify({ level: 'error', title, error, isLasting: false }), NEWS_OF_TASKS)
  }
}
