import { useI18n } from 'vue-i18n'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { composeVersionId } from '#shared/versions/composeVersionId'
import { useNotifier } from '../../shell/notifications/useNotifier.ts'

/** Delay of the notification about a failed installation, in ms. The failure of its task is reported a little later than the error. */
const TASK_NOTICE_DELAY = 1000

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
    // A failed task has its own notification, with its name. While that one is shown, this one is dropped.
    const id = composeVersionId(runtime)
    const title = t('installVersion.name', { id })
    setTimeout(() => notify({ level: 'error', title, error, isLasting: false }), TASK_NOTICE_DELAY)
  }
}
