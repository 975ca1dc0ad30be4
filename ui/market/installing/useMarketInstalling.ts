import { computed, provide, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { TaskState } from '#shared/tasks/TaskState'
import type { InstanceContentServiceMethods, InstanceModsServiceMethods } from '#shared/services/InstanceContentService'
import { kSearchModel } from '../../content/useSearchModel.ts'
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { removeOldVersions } from '../../instance/mods/removeOldVersions.ts'
import { injection } from '../../shell/models/injection.ts'
import { kInstance } from '../../shell/models/useInstance.ts'
import { useNotifier } from '../../shell/notifications/useNotifier.ts'
import { useTasks } from '../../shell/tasks/useTask.ts'
import { kTaskManager } from '../../shell/tasks/useTaskManager.ts'
import { getModFit } from '../GameFit.ts'
import type { ProjectKind } from '../projectKinds.ts'
import { type InstallTarget, kCurseforgeInstaller, kModrinthInstaller, useCurseforgeInstaller, useModrinthInstaller } from './installers.ts'
import { type InstallModRuntime, useInstallModRuntime } from './installModRuntime.ts'
import { countInstall, createTurns } from './takeTurn.ts'
import { useMarketQuickInstall } from './useMarketQuickInstall.ts'

interface Options<File extends ProjectFile> {
  kind: ProjectKind
  service: Pick<InstanceContentServiceMethods, 'install' | 'installFromMarket' | 'uninstall'>
  installed: Ref<File[]>
  identify?(): Promise<unknown>
  /** Transfers the user's settings from old versions to the new one, before the old ones are removed. */
  onReplaced?(files: File[], successor: string, instancePath: string): unknown
  /** Installs a mod loader into an instance without one. Missing for kinds of projects that need none. */
  installRuntime?: InstallModRuntime
  /** Enables files. Like `disable`, missing for kinds of projects whose files cannot be disabled. */
  enable?: InstanceModsServiceMethods['enable']
  disable?: InstanceModsServiceMethods['disable']
  /** Installs a file from another instance. Missing for kinds of projects for which copying the file is enough. */
  installLocalFile?(file: File): Promise<unknown>
}

/** Provides the installers of both markets to the page's rows and panels. Returns the action of the rows' install buttons. */
export function useMarketInstalling<File extends ProjectFile>(options: Options<File>) {
  const { kind, service, installed, identify, installRuntime, enable, disable, installLocalFile, onReplaced } = options
  const { path, runtime } = injection(kInstance)
  const { modLoader } = injection(kSearchModel)
  const getPaths = (files: File[]) => files.map((file) => file.path)
  const { t } = useI18n()
  const { notify } = useNotifier()
  const { resume } = injection(kTaskManager)
  const giveLoader = useInstallModRuntime()
  const paused = useTasks(({ path, state }) => path === 'installInstance' && state === TaskState.Paused)
  const target: InstallTarget<File> = {
    kind,
    instancePath: path,
    runtime,
    fit: computed(() => (installRuntime ? getModFit(runtime.value, modLoader.value) : { minecraft: runtime.value.minecraft, loaders: [] })),
    installed,
    identify,
    installFromMarket: service.installFromMarket,
    async uninstall(files, instancePath, successor) {
      await onReplaced?.(files, successor, instancePath)
      if (kind === 'mod') await removeOldVersions(service.uninstall, instancePath, getPaths(files), [successor])
      else await service.uninstall({ path: instancePath, files: getPaths(files) })
    },
    enable: enable && ((files, instancePath) => enable({ path: instancePath, files: getPaths(files) })),
    disable: disable && ((files, instancePath, successor) => removeOldVersions(service.uninstall, instancePath, getPaths(files), [successor], disable)),
    tellLacking: (name, lacking) => notify({ level: 'warning', isLasting: true, title: `${name} • ${t('modInstall.installed')}`, error: lacking }),
    // Packs also run without a mod loader, so the user is not asked, and OptiFine is not replaced by a mod loader.
    installRuntime: installRuntime ?? (async (path, runtime, loaders) => (runtime.optifine ? [] : giveLoader(path, runtime, loaders))),
    takeTurn: createTurns((instancePath) => paused.value.filter(({ param }) => param.instance === instancePath).forEach(resume)),
  }
  const curseforge = useCurseforgeInstaller(target)
  const modrinth = useModrinthInstaller(target)
  provide(kCurseforgeInstaller, curseforge)
  provide(kModrinthInstaller, modrinth)

  const quickInstall = useMarketQuickInstall<File>({
    curseforge,
    modrinth,
    installLocalFile: installLocalFile ?? ((file) => service.install({ path: path.value, files: [file.path] })),
  })
  return (item: ProjectEntry<File>) => countInstall(path.value, quickInstall(item))
}
