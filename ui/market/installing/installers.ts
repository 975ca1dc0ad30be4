import type { InjectionKey, Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { FileRelationType } from '#shared/market/curseforge'
import type { CurseforgeRequest, MarketRequest, ModrinthRequest } from '#shared/market/MarketRequest'
import { MarketType } from '#shared/market/MarketType'
import type { ProjectFile } from '../../content/ProjectFile.ts'
import type { CurseforgeDependency } from '../dependencies/curseforgeDependencies.ts'
import type { ModrinthDependency } from '../dependencies/modrinthDependencies.ts'
import { isRuntimeWithoutLoader } from '../loaders.ts'
import type { InstallModRuntime } from './installModRuntime.ts'

/** Where a page's files go, and how. */
export interface InstallTarget<File extends ProjectFile = ProjectFile> {
  instancePath: Ref<string>
  runtime: Ref<RuntimeVersions>
  /** What the instance has. */
  installed: Ref<File[]>
  /** Answers with the paths of the installed files. */
  installFromMarket(request: MarketRequest & { instancePath: string }): Promise<string[]>
  /** @param successor the path of the new version that takes their place */
  uninstall(files: File[], instancePath: string, successor: string): Promise<unknown>
  /** Gives an instance without a mod loader one that runs the files. */
  installRuntime: InstallModRuntime
}

/** What is to be installed with all that it needs. */
interface Installation<Id, Dependency, File extends ProjectFile> {
  id: Id
  /** The loaders that run it. */
  loaders: string[]
  icon?: string
  /** The installed files that it takes the place of. */
  oldFiles: File[]
  dependencies: Dependency[]
}

interface Installer<Id, Request, Dependency> {
  install(files: Request | Request[], instancePath?: string): Promise<string[]>
  /** Answers whether it was installed: users may refuse the mod loader that it needs. */
  installWithDependencies(installation: Installation<Id, Dependency, any>): Promise<boolean>
}

export type CurseforgeInstaller = Installer<number, CurseforgeRequest, CurseforgeDependency>
export type ModrinthInstaller = Installer<string, ModrinthRequest, ModrinthDependency>
export const kCurseforgeInstaller: InjectionKey<CurseforgeInstaller> = Symbol('curseforgeInstaller')
export const kModrinthInstaller: InjectionKey<ModrinthInstaller> = Symbol('modrinthInstaller')

export function useCurseforgeInstaller<File extends ProjectFile>(target: InstallTarget<File>): CurseforgeInstaller {
  const { instancePath: path, installFromMarket } = target
  return {
    install: (file, instancePath = path.value) => installFromMarket({ market: MarketType.CurseForge, file, instancePath }),
    installWithDependencies: ({ id, icon, dependencies, ...installation }) =>
      installReplacing(target, installation, (installed) => {
        const present = new Set(installed.map(({ curseforge }) => curseforge?.projectId))
        const missing = dependencies.filter(({ type, project }) => type === FileRelationType.RequiredDependency && !present.has(project.id))
        const needed = missing.map(({ file, project }) => ({ fileId: file.id, icon: project.logo?.url }))
        return { market: MarketType.CurseForge, file: [...needed, { fileId: id, icon }] }
      }),
  }
}

export function useModrinthInstaller<File extends ProjectFile>(target: InstallTarget<File>): ModrinthInstaller {
  const { instancePath: path, installFromMarket } = target
  return {
    install: (version, instancePath = path.value) => installFromMarket({ market: MarketType.Modrinth, version, instancePath }),
    installWithDependencies: ({ id, icon, dependencies, ...installation }) =>
      installReplacing(target, installation, (installed) => {
        const present = new Set(installed.map(({ modrinth }) => modrinth?.projectId))
        const missing = dependencies.filter(({ type, project }) => type === 'required' && !present.has(project.id))
        const needed = missing.map(({ recommendedVersion, project }) => ({ versionId: recommendedVersion.id, icon: project.icon_url ?? undefined }))
        return { market: MarketType.Modrinth, version: [...needed, { versionId: id, icon }] }
      }),
  }
}

/** @param getRequest is given what is installed already */
async function installReplacing<File extends ProjectFile>(
  { instancePath, runtime, installed, installFromMarket, uninstall, installRuntime }: InstallTarget<File>,
  { loaders, oldFiles }: { loaders: string[]; oldFiles: File[] },
  getRequest: (installed: File[]) => MarketRequest,
): Promise<boolean> {
  // All that counts is how things were at the click: the user may look at another instance before it is done.
  const [path, versions, request] = [instancePath.value, runtime.value, getRequest(installed.value)]
  if (isRuntimeWithoutLoader(versions) && !(await installRuntime(path, versions, loaders))) return false
  const paths = await installFromMarket({ ...request, instancePath: path })
  // A new version may have the name of the old one, and has then replaced it.
  const replaced = oldFiles.filter((file) => !paths.includes(file.path))
  if (replaced.length) await uninstall(replaced, path, paths.at(-1)!)
  return true
}
