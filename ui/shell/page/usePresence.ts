import { useEventListener } from '@vueuse/core'
import { onMounted, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { PresenceServiceKey } from '#shared/services/keys'
import { injection } from '../models/injection.ts'
import { kEnvironment } from '../models/useEnvironment.ts'
import { useService } from '../services/useService.ts'

/** Says what the user does here, for as long as the page is there. Nobody is asked in a build without an application at Discord. */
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
