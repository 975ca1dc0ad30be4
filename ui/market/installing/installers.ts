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
import { findInstalled, findServing } from '../dependencies/findInstalled.ts'
import { createModrinthNeeds } from '../dependencies/modrinthDependencies.ts'
import type { NeedsMarket } from '../dependencies/NeedsMarket.ts'
import type { GameFit } from '../GameFit.ts'
import { isRuntimeWithoutLoader } from '../loaders.ts'
import type { ProjectKind } from '../projectKinds.ts'
import { explainWithheldFile } from './explainWithheldFile.ts'
import type { InstallModRuntime } from './installModRuntime.ts'
import { countInstall, type TakeTurn } from './takeTurn.ts'

/** Where a page's files go, and how. */
export interface InstallTarget<File extends ProjectFile = ProjectFile> {
  /** What is installed. */
  kind: ProjectKind
  instancePath: Ref<string>
  runtime: Ref<RuntimeVersions>
  /** What suits the game. */
  fit: Ref<GameFit>
  /** What the instance has. */
  installed: Ref<File[]>
  /** Has the markets asked which of those they know. */
  identify?(): Promise<unknown>
  /**
   * Answers with the paths of the installed files, in the order of the request.
   * @param request with the paths of those that are to go afterwards
   */
  installFromMarket(request: MarketRequest & { instancePath: string; replaced?: string[] }): Promise<string[]>
  /** @param successor the path of the new version that takes their place */
  uninstall(files: File[], instancePath: string, successor: string): Promise<unknown>
  /** Lets the game use files that are switched off. Set where other files can need them. */
  enable?(files: File[], instancePath: string): Promise<unknown>
  /** Switches off the player's own files that make room. Set where the game cannot use both. */
  disable?(files: File[], instancePath: string, successor: string): Promise<unknown>
  /** Tells the user what something needs that is installed, and cannot be had. */
  tellLacking?(name: string, lacking: ExplainedFailure[]): void
  /** Gives an instance without a mod loader one that runs the files. */
  installRuntime: InstallModRuntime
  takeTurn: TakeTurn
}

interface InstallOptions {
  /** Installed files that make room, beside those that are known to be of the same project. */
  oldFiles?: ProjectFile[]
  /** Leaves out what it needs. */
  isAlone?: boolean
}

/** A version with its project, as far as that is known. */
interface Choice<Project, Version> {
  version: Version
  project?: Project
}

interface Installer<Request, Project, Version> {
  /** What it installs. */
  kind: ProjectKind
  /** What suits the game that it installs into. */
  fit: Ref<GameFit>
  /** What that game has. */
  installed: Readonly<Ref<ProjectFile[]>>
  install(files: Request | Request[], instancePath?: string): Promise<string[]>
  /** Answers whether it was installed: users may refuse the mod loader that it needs. */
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

/** What the markets say in different words. */
interface Market<Request, Project, Version> extends NeedsMarket<Project, Version> {
  createRequest(choice: Choice<Project, Version>): Request
  createMarketRequest(requests: Request | Request[]): MarketRequest
  /** Makes more of the error when these could not be installed. */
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
      // All that counts is how things were at the click: the user may look at another instance before it is done.
      const [path, versions, game, filesAtClick] = [instancePath.value, runtime.value, fit.value, installed.value]
      const { projectId, loaders, title } = market.describeVersion(choice.version)

      const given = isRuntimeWithoutLoader(versions) ? await installRuntime(path, versions, loaders) : []
      if (!given) return false
      const install = async () => {
        // What has just come from the other market would be installed a second time.
        await identify?.()
        const files = instancePath.value === path ? installed.value : filesAtClick

        const needs = { fit: given.length ? { ...game, loaders: given } : game, kind, installed: files }
        const { dependencies, lacking } = isAlone ? { dependencies: [], lacking: [] } : await findDependencies(market, choice, needs)
        const required = dependencies.filter(({ isRequired }) => isRequired)
        const filesFor = (project: Parameters<typeof findServing>[2]) => findServing(files, market.name, project)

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
        // A new version may have the name of the old one, and has then replaced it.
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
