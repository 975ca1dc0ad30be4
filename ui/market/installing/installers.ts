import type { InjectionKey, Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { CurseforgeFile, CurseforgeMod } from '#shared/market/curseforge'
import type { CurseforgeRequest, MarketRequest, ModrinthRequest } from '#shared/market/MarketRequest'
import { MarketType } from '#shared/market/MarketType'
import type { ModrinthProject, ModrinthVersion } from '#shared/market/modrinth'
import { type ProjectFile, sortReplaced } from '../../instance/content/ProjectFile.ts'
import { kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import type { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { ignoresCase } from '../../shell/util/basename.ts'
import { createCurseforgeNeeds } from '../dependencies/curseforgeDependencies.ts'
import { findDependencies } from '../dependencies/findDependencies.ts'
import { findInstalled, findProviders } from '../dependencies/findInstalled.ts'
import { createModrinthNeeds } from '../dependencies/modrinthDependencies.ts'
import type { NeedsMarket } from '../dependencies/NeedsMarket.ts'
import type { GameFit } from '../GameFit.ts'
import { isRuntimeWithoutLoader } from '../loaders.ts'
import type { ProjectKind } from '../projectKinds.ts'
import { explainWithheldFile } from './explainWithheldFile.ts'
import type { InstallModRuntime } from './installModRuntime.ts'
import { countInstall, type TakeTurn } from './takeTurn.ts'

export interface InstallTarget<File extends ProjectFile = ProjectFile> {
  kind: ProjectKind
  instancePath: Ref<string>
  runtime: Ref<RuntimeVersions>
  fit: Ref<GameFit>
  installed: Ref<File[]>
  /** Looks up the installed files at the markets, to know which projects they belong to. */
  identify?(): Promise<unknown>
  /**
   * Resolves with the paths of the installed files, in the order of the request.
   * @param request `replaced` has the paths of old files that are removed afterwards
   */
  installFromMarket(request: MarketRequest & { instancePath: string; replaced?: string[] }): Promise<string[]>
  /**
   * Deletes old versions that have been replaced.
   * @param successor path of the new version
   */
  uninstall(files: File[], instancePath: string, successor: string): Promise<unknown>
  /** Enables files that another one depends on. Missing for kinds without dependencies. */
  enable?(files: File[], instancePath: string): Promise<unknown>
  /** Disables old versions that the user has added by hand. Missing when the game can use both versions. */
  disable?(files: File[], instancePath: string, successor: string): Promise<unknown>
  /** Shows which dependencies of an installed project cannot be installed. */
  tellLacking?(name: string, lacking: ExplainedFailure[]): void
  installRuntime: InstallModRuntime
  takeTurn: TakeTurn
}

interface InstallOptions {
  /** Files to replace, besides those that are known to be of the same project. */
  oldFiles?: ProjectFile[]
  /** Whether to install the project without its dependencies. */
  isAlone?: boolean
}

/** A version to install, and its project, if that is known. */
interface Choice<Project, Version> {
  version: Version
  project?: Project
}

interface Installer<Request, Project, Version> {
  kind: ProjectKind
  fit: Ref<GameFit>
  installed: Readonly<Ref<ProjectFile[]>>
  install(files: Request | Request[], instancePath?: string): Promise<string[]>
  /** Installs a version and its dependencies. Resolves with false when the instance did not get the mod loader that these need. */
  installWithDependencies(choice: Choice<Project, Version>, options?: InstallOptions): Promise<boolean>
}

export type CurseforgeInstaller = Installer<CurseforgeRequest, CurseforgeMod, CurseforgeFile>
export type ModrinthInstaller = Installer<ModrinthRequest, ModrinthProject, ModrinthVersion>
export const kCurseforgeInstaller: InjectionKey<CurseforgeInstaller> = Symbol('curseforgeInstaller')
export const kModrinthInstaller: InjectionKey<ModrinthInstaller> = Symbol('modrinthInstaller')

export function useCurseforgeInstaller<File extends ProjectFile>(target: InstallTarget<File>): CurseforgeInstaller {
  return createInstaller(target, {
    ...createCurseforgeNeeds(injection(kFetchCacheConfig)),
    createRequest: ({ version, project }) => ({ fileId: version.id, icon: project?.logo?.url }),
    createMarketRequest: (file) => ({ market: MarketType.CurseForge, file }),
    explain: explainWithheldFile,
  })
}

export function useModrinthInstaller<File extends ProjectFile>(target: InstallTarget<File>): ModrinthInstaller {
  return createInstaller(target, {
    ...createModrinthNeeds(injection(kFetchCacheConfig)),
    createRequest: ({ version, project }) => ({ versionId: version.id, icon: project?.icon_url ?? undefined }),
    createMarketRequest: (version) => ({ market: MarketType.Modrinth, version }),
  })
}

interface Market<Request, Project, Version> extends NeedsMarket<Project, Version> {
  createRequest(choice: Choice<Project, Version>): Request
  createMarketRequest(requests: Request | Request[]): MarketRequest
  /** Returns an error that explains to the user why the versions could not be installed. */
  explain?(choices: Choice<Project, Version>[], error: unknown): unknown
}

const isSameFile = (a: string, b: string) => a === b || (ignoresCase && a.toLowerCase() === b.toLowerCase())

function createInstaller<Request, Project, Version, File extends ProjectFile>(
  target: InstallTarget<File>,
  market: Market<Request, Project, Version>,
): Installer<Request, Project, Version> {
  const { kind, instancePath, runtime, fit, installed, identify, installFromMarket, uninstall, enable, disable, tellLacking, installRuntime, takeTurn } = target
  return {
    kind,
    fit,
    installed,
    install: (files, path = instancePath.value) => installFromMarket({ ...market.createMarketRequest(files), instancePath: path }),
    async installWithDependencies(choice, { oldFiles = [], isAlone } = {}) {
      // Use the values at the time of the click: the user may open another instance meanwhile.
      const [path, versions, game, filesAtClick] = [instancePath.value, runtime.value, fit.value, installed.value]
      const { projectId, loaders, title } = market.describeVersion(choice.version)

      const given = isRuntimeWithoutLoader(versions) ? await installRuntime(path, versions, loaders) : []
      if (!given) return false
      const install = async () => {
        // Look up files that have just come from the other market, as they would otherwise be installed again.
        await identify?.()
        const files = instancePath.value === path ? installed.value : filesAtClick

        const needs = { fit: given.length ? { ...game, loaders: given } : game, kind, installed: files }
        const { dependencies, lacking } = isAlone ? { dependencies: [], lacking: [] } : await findDependencies(market, choice, needs)
        const required = dependencies.filter(({ isRequired }) => isRequired)
        const filesFor = (project: Parameters<typeof findProviders>[2]) => findProviders(files, market.name, project)

        const names = choice.project && market.describeProject(choice.project)
        const own = findInstalled(files, market.name, { id: projectId, ...names })
        const old = new Set([...oldFiles, ...own].map((file) => file.path))
        const wanted = [...required.filter((each) => !filesFor(each).length), choice]
        const request = { ...market.createMarketRequest(wanted.map(market.createRequest)), instancePath: path, replaced: [...old] }
        const paths = await installFromMarket(request).catch((error) => {
          throw market.explain?.(wanted, error) ?? error
        })

        const unused = required.map(filesFor).flatMap((each) => (each.some(({ enabled }) => enabled) ? [] : each.slice(0, 1)))
        if (unused.length) await enable?.(unused, path)
        // Leave out old files that the new version has overwritten, as it has the same name.
        const replaced = files.filter((file) => old.has(file.path) && !paths.some((each) => isSameFile(each, file.path)))
        const { known, own: unknown } = sortReplaced(replaced)
        if (unknown.length) await disable?.(unknown, path, paths.at(-1)!)
        if (known.length) await uninstall(known, path, paths.at(-1)!)
        if (lacking.length) tellLacking?.(names?.title ?? title, lacking)
        return paths
      }
      const isSeen = (paths: string[]) => instancePath.value !== path || paths.every((each) => installed.value.some((file) => isSameFile(file.path, each)))
      await countInstall(path, takeTurn(path, install, isSeen))
      return true
    },
  }
}
