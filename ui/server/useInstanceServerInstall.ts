import { DiagnoseServiceKey, InstallServiceKey, VersionServiceKey } from '#shared/services/keys'
import { kInstanceVersionInstall } from '../instance/install/useInstanceVersionInstall.ts'
import { kInstanceJava } from '../instance/useInstanceJava.ts'
import { kInstanceVersion } from '../instance/useInstanceVersion.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'

/** Provides the server that fits the selected instance. */
export function useInstanceServerInstall() {
  const { diagnoseProfile } = useService(DiagnoseServiceKey)
  const { installMinecraftJar, installByProfile, installDependencies } = useService(InstallServiceKey)
  const { resolveLocalVersion } = useService(VersionServiceKey)
  const { runtime } = injection(kInstance)
  const { serverVersionId } = injection(kInstanceVersion)
  const { installServer } = injection(kInstanceVersionInstall)
  const { provideJava } = injection(kInstanceJava)

  /** Answers with the id of the server's version. Of what is there already, only the lost and the damaged is made anew. */
  async function install(): Promise<string> {
    const wanted = { ...runtime.value }
    // The player may have deleted the game's own version, and kept the one with the mod loader.
    const hasGame = await resolveLocalVersion(wanted.minecraft).then(
      () => true,
      () => false,
    )
    const id = (hasGame && serverVersionId.value) || (await installServer(wanted))
    await installMinecraftJar(wanted.minecraft, 'server')
    // What the installer of a loader has made cannot be downloaded.
    const report = await diagnoseProfile(id, 'server')
    if (report) await installByProfile({ profile: report.installProfile, side: 'server' })
    await installDependencies(id, 'server')
    return id
  }

  /** Answers with the path of the Java that starts the server here. The game itself may never have been installed. */
  const installJava = async () => provideJava(await resolveLocalVersion(runtime.value.minecraft))
  return { install, installJava }
}
