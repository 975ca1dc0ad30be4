import { useEventListener } from '@vueuse/core'
import { onMounted, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { PresenceServiceKey } from '#shared/services/keys'
import { injection } from '../models/injection.ts'
import { kEnvironment } from '../models/useEnvironment.ts'
import { useService } from '../services/useService.ts'

/** Shows the user's activity on Discord while the page is open. Does nothing in a build without a Discord application. */
export function usePresence(activity: MaybeRefOrGetter<string>) {
  const { setActivity } = useService(PresenceServiceKey)
  const environment = injection(kEnvironment)
  const tell = () => {
    if (environment.value?.keys.discord && toValue(activity)) void setActivity(toValue(activity))
  }
  onMounted(tell)
  watch([() => toValue(activity), environment], tell)
  useEventListener(window, 'focus', tell)
}
