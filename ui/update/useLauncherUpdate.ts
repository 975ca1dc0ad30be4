import { computed, ref, type InjectionKey, type Ref } from 'vue'
import type { Environment } from '#shared/services/BaseService'
import { BaseServiceKey } from '#shared/services/keys'
import type { SettingsState } from '../shell/models/useSettingsState.ts'
import { useService } from '../shell/services/useService.ts'

export type LauncherUpdate = ReturnType<typeof useLauncherUpdate>
export const kUpdateSettings: InjectionKey<LauncherUpdate> = Symbol('UpdateSettings')

/** Version of the launcher that is shown for a build without one. */
const NO_VERSION = '0.0.4'

export function useLauncherUpdate(environment: Readonly<Ref<Environment | undefined>>, { state }: SettingsState) {
  const service = useService(BaseServiceKey)

  /** Returns the function to start an operation of the update, and whether it is running, no matter which component has started it. */
  function follow(operation: () => Promise<void>) {
    const isBusy = ref(false)
    const run = async () => {
      isBusy.value = true
      try {
        await operation()
      } finally {
        isBusy.value = false
      }
    }
    return [isBusy, run] as const
  }
  const [checkingUpdate, checkUpdate] = follow(service.checkUpdate)
  const [downloadingUpdate, downloadUpdate] = follow(service.downloadUpdate)
  const [installing, quitAndInstall] = follow(service.quitAndInstall)

  const updateInfo = computed(() => state.value?.updateInfo ?? undefined)
  return {
    version: computed(() => {
      const version = environment.value?.version
      return !version || navigator.userAgent.includes(`Chrome/${version} `) ? NO_VERSION : version
    }),
    updateStatus: computed(() => state.value?.updateStatus ?? 'none'),
    updateInfo,
    /** Whether the launcher can install the new version, or at least open its website. */
    canUpdate: computed(() => updateInfo.value?.operation !== 'manual' || !!environment.value?.keys.downloadPage),
    checkUpdate,
    downloadUpdate,
    quitAndInstall,
    checkingUpdate,
    downloadingUpdate,
    installing,
  }
}
