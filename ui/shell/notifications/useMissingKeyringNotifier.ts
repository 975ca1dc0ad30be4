import { whenever } from '@vueuse/core'
import { useI18n } from 'vue-i18n'
import { AUTHORITY_DEV } from '#shared/accounts/authorities'
import { injection } from '../models/injection.ts'
import { kSettings } from '../models/useSettingsState.ts'
import { kUserContext } from '../models/useUserContext.ts'
import type { Notification } from './useNotifier.ts'

/** Tells the user once that the launcher cannot store sign-ins. Offline accounts do not need them. */
export function useMissingKeyringNotifier(notify: (notification: Notification) => void) {
  const { t } = useI18n()
  const { state } = injection(kSettings)
  const { users } = injection(kUserContext)
  whenever(
    () => state.value?.missingKeyring && users.value.some(({ authority }) => authority !== AUTHORITY_DEV),
    () => notify({ level: 'warning', isLasting: true, title: t('missingKeyring.title'), body: t('missingKeyring.advice') }),
    { immediate: true, once: true },
  )
}
