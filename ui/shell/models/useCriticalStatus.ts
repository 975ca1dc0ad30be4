import { computed, type InjectionKey } from 'vue'
import type { Instances } from './useInstances.ts'
import type { SettingsState } from './useSettingsState.ts'

type CriticalStatus = ReturnType<typeof useCriticalStatus>
export const kCriticalStatus: InjectionKey<CriticalStatus> = Symbol('CriticalStatus')

/** What keeps the launcher as a whole from working well. */
export function useCriticalStatus({ state }: SettingsState, { ready }: Instances) {
  return {
    /** Whether the index of mods, packs and worlds can be asked. */
    isOpened: computed(() => state.value?.databaseReady ?? false),
    isNoEmptySpace: computed(() => state.value?.diskFullError ?? false),
    /** What is wrong with the game data folder. */
    invalidGameDataPath: computed(() => state.value?.invalidGameDataPath ?? false),
    /** Why there are no games to show. What is wrong with the folder may also be no more than a warning. */
    missingGames: computed(() => (ready.value ? undefined : state.value?.invalidGameDataPath)),
  }
}
