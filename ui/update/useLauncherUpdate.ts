import { computed, ref, type InjectionKey, type Ref } from 'vue'
import type { Environment } from '#shared/services/BaseService'
import { BaseServiceKey } from '#shared/services/keys'
import type { SettingsState } from '../shell/models/useSettingsState.ts'
import { useService } from '../shell/services/useService.ts'

export type LauncherUpdate = ReturnType<typeof useLauncherUpdate>
export const kUpdateSettings: InjectionKey<LauncherUpdate> = Symbol('UpdateSettings')

/** Shown for a build that was never given a version. */
const NO_VERSION = '0.0.4'

/** The launcher's own next version, as far as it was found, and how to get it. */
export function useLauncherUpdate(environment: Readonly<Ref<Environment | undefined>>, { state }: SettingsState) {
  const service = useService(BaseServiceKey)

  /** The operation, and whether it runs, whoever in this window has started it. */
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
    /** Whether the launcher can at least lead to the new version. */
    canUpdate: computed(() => updateInfo.value?.operation !== 'manual' || !!environment.value?.keys.downloadPage),
    checkUpdate,
    downloadUpdate,
    quitAndInstall,
    checkingUpdate,
    downloadingUpdate,
    installing,
  }
}
