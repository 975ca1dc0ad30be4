import { computed } from 'vue'
import { injection } from './injection.ts'
import { kEnvironment } from './useEnvironment.ts'

/** Features of the markets for which this build has the keys. All are false until the main process has answered. */
export function useMarketKeys(environment = injection(kEnvironment)) {
  return {
    hasCurseforge: computed(() => !!environment.value?.keys.curseforge),
    /** Whether this build certainly has no API key for CurseForge, so that the user has to be told. */
    lacksCurseforge: computed(() => environment.value?.keys.curseforge === false),
    canSignInToModrinth: computed(() => !!environment.value?.keys.modrinthSignIn),
  }
}
