import { computed, provide, type Ref } from 'vue'
import type { InstanceContentServiceMethods } from '#shared/services/InstanceContentService'
import type { ProjectFile } from '../../content/ProjectFile.ts'
import { kSearchModel } from '../../content/useSearchModel.ts'
import { injection } from '../../shell/injection.ts'
import { kInstance } from '../../shell/models/useInstance.ts'
import { kCurseforgeInstaller, kModrinthInstaller, useCurseforgeInstaller, useModrinthInstaller } from './installers.ts'
import { getSuitableLoaders, type InstallModRuntime, useInstallModRuntime } from './installModRuntime.ts'
import { useMarketQuickInstall } from './useMarketQuickInstall.ts'

interface Options<File extends ProjectFile> {
  service: Pick<InstanceContentServiceMethods, 'install' | 'installFromMarket' | 'uninstall'>
  /** What the instance has. */
  installed: Ref<File[]>
  /** Lets a new version have what the user has chosen for the old one, before the old one is removed. */
  onReplaced?(files: File[], successor: string): unknown
  /** Set for what needs a mod loader to run: it is asked when the instance has none. */
  installRuntime?: InstallModRuntime
}

/** Lets the rows and the panels of a page install from both markets. Gives the action of the rows' install buttons. */
export function useMarketInstalling<File extends ProjectFile>({ service, installed, installRuntime, onReplaced }: Options<File>) {
  const { path, runtime } = injection(kInstance)
  const { modLoader } = injection(kSearchModel)
  const target = {
    instancePath: path,
    runtime,
    installed,
    installFromMarket: service.installFromMarket,
    async uninstall(files: File[], instancePath: string, successor: string) {
      // The page knows the choices for the selected instance only.
      if (instancePath === path.value) await onReplaced?.(files, successor)
      await service.uninstall({ path: instancePath, files: files.map((file) => file.path) })
    },
    installRuntime: installRuntime ?? useInstallModRuntime(),
  }
  const curseforge = useCurseforgeInstaller(target)
  const modrinth = useModrinthInstaller(target)
  provide(kCurseforgeInstaller, curseforge)
  provide(kModrinthInstaller, modrinth)

  return useMarketQuickInstall<File>({
    runtime,
    loaders: computed(() => (installRuntime ? getSuitableLoaders(runtime.value, modLoader.value) : [])),
    curseforge,
    modrinth,
    installLocalFile: (file) => service.install({ path: path.value, files: [file.path] }),
  })
}
