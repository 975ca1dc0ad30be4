import type { Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LaunchExceptions } from '#shared/exceptions/Exception'
import { injection } from '../shell/models/injection.ts'
import { kJavaContext } from '../shell/models/useJavaContext.ts'
import { explainLaunchException, explainLaunchFailure, type LaunchFailure } from './explainLaunchFailure.ts'

/**
 * Fills in the title and the text of the dialog about a failed launch.
 * @param description HTML with escaped values
 * @param extraText technical details for support
 */
export function useLaunchError(title: Ref<string>, description: Ref<string>, unexpected: Ref<boolean>, extraText: Ref<string>) {
  const { t } = useI18n()
  const { refresh } = injection(kJavaContext)

  function tell({ reason, args = {}, isUnexpected, details }: LaunchFailure) {
    title.value = t(`launchBlocked.${reason}.title`)
    description.value = t(`launchBlocked.${reason}.description`, args, { escapeParameter: true })
    unexpected.value = isUnexpected
    extraText.value = details
    // Update the list of Java runtimes, as the one that should have started the game may no longer exist.
    if ('javaPath' in args) void refresh(false)
  }

  return {
    onException: (exception: LaunchExceptions) => tell(explainLaunchException(exception)),
    onError(error: unknown) {
      tell(explainLaunchFailure(error))
      if (Object(error).code !== 'EROFS') return
      description.value = t('setup.error.readOnly')
      extraText.value = ''
      unexpected.value = false
    },
  }
}
