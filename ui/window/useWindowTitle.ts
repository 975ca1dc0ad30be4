import { useTitle } from '@vueuse/core'
import { useI18n } from 'vue-i18n'
import { useRoute } from 'vue-router'

export function useWindowTitle() {
  const { t } = useI18n()
  const route = useRoute()
  // Some names have a singular and a plural, such as "Mod | Mods". Pages use the plural.
  useTitle(() => ['Ostrel Launcher', ...(route.meta.title ? [t(route.meta.title, 2)] : [])].join(' - '))
}
