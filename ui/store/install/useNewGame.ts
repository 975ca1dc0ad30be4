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
 * Selects a new instance, opens the home page, and installs the instance's version. If the user has left the page of the modpack or
 * opened a dialog meanwhile, the selection and the page stay as they are.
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

  /** @param version id of an installed version that the instance can use, if there is one */
  return async function enter(path: string, runtime: RuntimeVersions, version = '') {
    if (!isAway && !isOccupied.value) {
      selectedInstance.value = path
      await router.push('/')
    }
    const install = getInstanceLock(path).runExclusive(async () => {
      // A version with damaged files is installed again.
      const resolved = version ? await resolveLocalVersion(version).catch(() => undefined) : undefined
      await handleInstallInstruction(await getInstallInstruction(path, runtime, version, resolved, javas.value))
    })
    void keepWindowFor(install)
  }
}
