import { useTimestamp } from '@vueuse/core'
import { computed, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { Instance } from '#shared/instances/Instance'
import { BuiltinImages } from '../../kit/BuiltinImages.ts'
import { TimeUnit, toDurationParts, useDateString } from '../util/dates.ts'

const DURATIONS = {
  [TimeUnit.Second]: 'duration.second',
  [TimeUnit.Minute]: 'duration.minute',
  [TimeUnit.Hour]: 'duration.hour',
  [TimeUnit.Day]: 'duration.day',
}

/** Play time of an instance, and when it was last played, like the versions of `useRuntimeItems`. */
export function usePlayItems(instance: Ref<Instance>) {
  const { t } = useI18n()
  const { getDateString } = useDateString()
  const playTime = computed(() => {
    if (!instance.value.playtime) return t('instance.neverPlayed')
    const [duration, value, unit] = toDurationParts(instance.value.playtime)
    return t(DURATIONS[unit], { duration }, value)
  })

  /** Updates the text every second, as "0 seconds ago" is soon wrong. */
  const now = useTimestamp({ interval: 1000 })
  const lastPlayed = computed(() => {
    void now.value
    const { lastPlayedDate } = instance.value
    return lastPlayedDate ? getDateString(lastPlayedDate) : t('instance.neverPlayed')
  })

  return computed(() => [
    { name: t('instance.playtime'), icon: BuiltinImages.timePlayer, text: playTime.value },
    { name: t('instance.lastPlayed'), icon: BuiltinImages.lastPlayed, text: lastPlayed.value },
  ])
}
