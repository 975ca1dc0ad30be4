import { computed, type InjectionKey } from 'vue'
import type { Instances } from './useInstances.ts'
import type { SettingsState } from './useSettingsState.ts'

type CriticalStatus = ReturnType<typeof useCriticalStatus>
export const kCriticalStatus: InjectionKey<CriticalStatus> = Symbol('CriticalStatus')

export function useCriticalStatus({ state }: SettingsState, { ready }: Instances) {
  return {
    /** Whether the database of mods, packs and worlds can be used. */
    isOpened: computed(() => state.value?.databaseReady ?? false),
    isNoEmptySpace: computed(() => state.value?.diskFullError ?? false),
    invalidGameDataPath: computed(() => state.value?.invalidGameDataPath ?? false),
    /** Reason why no instances can be listed. `invalidGameDataPath` may also be a mere warning. */
    missingGames: computed(() => (ready.value ? undefined : state.value?.invalidGameDataPath)),
  }
}
