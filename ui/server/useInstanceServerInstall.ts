import { InstallServiceKey, VersionServiceKey } from '#shared/services/keys'
import { kInstanceVersionInstall } from '../instance/install/useInstanceVersionInstall.ts'
import { kInstanceJava } from '../instance/useInstanceJava.ts'
import { kInstanceVersion } from '../instance/useInstanceVersion.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'

/** Provides the server that fits the selected instance. */
export function useInstanceServerInstall() {
  const { installMinecraftJar, installDependencies } = useService(InstallServiceKey)
  const { resolveLocalVersion } = useService(VersionServiceKey)
  const { runtime } = injection(kInstance)
  const { serverVersionId } = injection(kInstanceVersion)
  const { installServer } = injection(kInstanceVersionInstall)
  const { provideJava } = injection(kInstanceJava)

  /** Answers with the id of the server's version. What is there already is only checked. */
  async function install(): Promise<string> {
    const wanted = { ...runtime.value }
    // The player may have deleted the game's own version, and kept the one with the mod loader.
    const hasGame = await resolveLocalVersion(wanted.minecraft).then(() => true, () => false)
    const id = (hasGame && serverVersionId.value) || (await installServer(wanted))
    await installMinecraftJar(wanted.minecraft, 'server')
    await installDependencies(id, 'server')
    return id
  }

  /** Answers with the path of the Java that starts the server here. The game itself may never have been installed. */
  const installJava = async () => provideJava(await resolveLocalVersion(runtime.value.minecraft))
  return { install, installJava }
}
