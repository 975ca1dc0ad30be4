import { useTitle } from '@vueuse/core'
import { useI18n } from 'vue-i18n'
import { useRoute } from 'vue-router'

/** Lets the window bear the name of its page. */
export function useWindowTitle() {
  const { t } = useI18n()
  const route = useRoute()
  // The names of pages about several things are those of one and of many.
  useTitle(() => ['Ostrel Launcher', ...(route.meta.title ? [t(route.meta.title, 2)] : [])].join(' - '))
}
