import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { VersionServiceKey } from '#shared/services/keys'
import { kInstanceVersionInstall } from '../../instance/install/useInstanceVersionInstall.ts'
import { kShowingDialog } from '../../shell/dialogs/useShowingDialogState.ts'
import { injection } from '../../shell/models/injection.ts'
import { kInstances } from '../../shell/models/useInstances.ts'
import { kJavaContext } from '../../shell/models/useJavaContext.ts'
import { useService } from '../../shell/services/useService.ts'
import { keepWindowFor } from '../../shell/tasks/keepWindowFor.ts'

/**
 * Brings the user to a game that has just been made, and installs the version that it runs on meanwhile. Who has left the page
 * of its modpack, or opened a dialog, is at something else by now, perhaps with another game.
 */
export function useNewGame() {
  const router = useRouter()
  const { selectedInstance } = injection(kInstances)
  const { isOccupied } = injection(kShowingDialog)
  const { all: javas } = injection(kJavaContext)
  const { getInstanceLock, getInstallInstruction, handleInstallInstruction } = injection(kInstanceVersionInstall)
  const { resolveLocalVersion } = useService(VersionServiceKey)

  let isAway = false
  onScopeDispose(() => (isAway = true))

  /** @param version the id of an installed version that fits, if there is one */
  return async function enter(path: string, runtime: RuntimeVersions, version = '') {
    if (!isAway && !isOccupied.value) {
      selectedInstance.value = path
      await router.push('/')
    }
    const install = getInstanceLock(path).runExclusive(async () => {
      // A version whose files are damaged is installed anew.
      const resolved = version ? await resolveLocalVersion(version).catch(() => undefined) : undefined
      await handleInstallInstruction(await getInstallInstruction(path, runtime, version, resolved, javas.value))
    })
    void keepWindowFor(install)
  }
}
