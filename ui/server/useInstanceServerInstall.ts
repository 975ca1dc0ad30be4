import { DiagnoseServiceKey, InstallServiceKey, VersionServiceKey } from '#shared/services/keys'
import { kInstanceVersionInstall } from '../instance/install/useInstanceVersionInstall.ts'
import { kInstanceJava } from '../instance/useInstanceJava.ts'
import { kInstanceVersion } from '../instance/useInstanceVersion.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'

export function useInstanceServerInstall() {
  const { diagnoseProfile } = useService(DiagnoseServiceKey)
  const { installMinecraftJar, installByProfile, installDependencies } = useService(InstallServiceKey)
  const { resolveLocalVersion } = useService(VersionServiceKey)
  const { runtime } = injection(kInstance)
  const { serverVersionId } = injection(kInstanceVersion)
  const { installServer } = injection(kInstanceVersionInstall)
  const { provideJava } = injection(kInstanceJava)

  /** Installs the server for the selected instance, as far as its files are missing or damaged. Returns the id of the server's version. */
  async function install(): Promise<string> {
    const wanted = { ...runtime.value }
    // The user may have deleted the game's own version, and kept the one with the mod loader.
    const hasGame = await resolveLocalVersion(wanted.minecraft).then(
      () => true,
      () => false,
    )
    const id = (hasGame && serverVersionId.value) || (await installServer(wanted))
    await installMinecraftJar(wanted.minecraft, 'server')
    // Files that a loader's installer has generated cannot be downloaded, so the installer runs again.
    const report = await diagnoseProfile(id, 'server')
    if (report) await installByProfile({ profile: report.installProfile, side: 'server' })
    await installDependencies(id, 'server')
    return id
  }

  /** Installs the Java runtime for the server if it is missing: the game itself may never have been installed. */
  const installJava = async () => provideJava(await resolveLocalVersion(runtime.value.minecraft))
  return { install, installJava }
}
