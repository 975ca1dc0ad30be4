import { promiseTimeout } from '@vueuse/core'
import { isNewerVersion } from '#shared/updates/isNewerVersion'
import { readDismissal, writeDismissal } from './dismissal.ts'
import type { LauncherUpdate } from './useLauncherUpdate.ts'

/** Time until a new version that the user has dismissed is offered again, in ms. */
const DAY = 86_400_000

interface StartupUpdateCheckOptions {
  updateSettings: Pick<LauncherUpdate, 'version' | 'updateInfo' | 'updateStatus' | 'checkUpdate'>
  showDialog: () => void
  readDismissMeta?: typeof readDismissal
  writeDismissMeta?: typeof writeDismissal
  now?: () => number
}

/** Checks for a new version of the launcher once in each window, and offers it. */
export function useStartupUpdateCheck({
  updateSettings: { version, updateInfo, updateStatus, checkUpdate },
  showDialog,
  readDismissMeta = readDismissal,
  writeDismissMeta = writeDismissal,
  now = Date.now,
}: StartupUpdateCheckOptions) {
  let hasCheckedStartupUpdate = false

  async function checkStartupUpdate() {
    if (hasCheckedStartupUpdate) return
    hasCheckedStartupUpdate = true
    try {
      await checkUpdate()
    } catch (error) {
      console.warn('Cannot check launcher update on startup', error)
      return
    }
    // The result of the check arrives through the settings, which may take a moment longer than the call.
    for (let look = 0; look < 20 && !updateInfo.value && updateStatus.value !== 'none'; look++) await promiseTimeout(100)
    if (updateInfo.value?.newUpdate && isWanted(updateInfo.value.name)) showDialog()
  }

  function isWanted(latest: string): boolean {
    if (!latest || (version.value && !isNewerVersion(latest, version.value))) return false
    const dismissal = readDismissMeta()
    return !dismissal || isNewerVersion(latest, dismissal.lastDismissedVersion) || Math.abs(now() - dismissal.lastDismissedAt) >= DAY
  }

  function dismissCurrentUpdate() {
    const name = updateInfo.value?.name
    if (name) writeDismissMeta({ lastDismissedVersion: name, lastDismissedAt: now() })
  }

  return {
    get hasCheckedStartupUpdate() {
      return hasCheckedStartupUpdate
    },
    checkStartupUpdate,
    dismissCurrentUpdate,
  }
}
