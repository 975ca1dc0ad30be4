import { computed } from 'vue'
import { injection } from './injection.ts'
import { kEnvironment } from './useEnvironment.ts'

/** What of the markets this build has the keys for. Nothing counts as there until the main process has answered. */
export function useMarketKeys(environment = injection(kEnvironment)) {
  return {
    hasCurseforge: computed(() => !!environment.value?.keys.curseforge),
    /** Whether the user must be told that the key is missing. */
    lacksCurseforge: computed(() => environment.value?.keys.curseforge === false),
    canSignInToModrinth: computed(() => !!environment.value?.keys.modrinthSignIn),
  }
}
