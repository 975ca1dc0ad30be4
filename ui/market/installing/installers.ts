import type { InjectionKey, Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { FileRelationType } from '#shared/market/curseforge'
import type { CurseforgeRequest, MarketRequest, ModrinthRequest } from '#shared/market/MarketRequest'
import { MarketType } from '#shared/market/MarketType'
import type { ProjectFile } from '../../content/ProjectFile.ts'
import { getCached, kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/injection.ts'
import { type CurseforgeDependency, useCurseforgeFileDependencies } from '../dependencies/curseforgeDependencies.ts'
import { type ModrinthDependency, useModrinthVersionDependencies } from '../dependencies/modrinthDependencies.ts'
import type { GameFit } from '../GameFit.ts'
import { getCurseforgeFileModLoaders, isRuntimeWithoutLoader } from '../loaders.ts'
import { explainWithheldFile } from './explainWithheldFile.ts'
import type { InstallModRuntime } from './installModRuntime.ts'

/** Where a page's files go, and how. */
export interface InstallTarget<File extends ProjectFile = ProjectFile> {
  instancePath: Ref<string>
  runtime: Ref<RuntimeVersions>
  /** What suits the game. */
  fit: Ref<GameFit>
  /** What the instance has. */
  installed: Ref<File[]>
  /** Answers with the paths of the installed files. */
  installFromMarket(request: MarketRequest & { instancePath: string }): Promise<string[]>
  /** @param successor the path of the new version that takes their place */
  uninstall(files: File[], instancePath: string, successor: string): Promise<unknown>
  /** Lets the game use files that are switched off. Set where other files can need them. */
  enable?(files: File[], instancePath: string): Promise<unknown>
  /** Gives an instance without a mod loader one that runs the files. */
  installRuntime: InstallModRuntime
}

interface InstallOptions {
  /** Installed files that make room, beside those that are known to be of the same project. */
  oldFiles?: ProjectFile[]
  /** Leaves out what it needs. */
  isAlone?: boolean
}

interface Installer<Request, Version> {
  /** What suits the game that it installs into. */
  fit: Ref<GameFit>
  install(files: Request | Request[], instancePath?: string): Promise<string[]>
  /** Answers whether it was installed: users may refuse the mod loader that it needs. */
  installWithDependencies(version: Version, options?: InstallOptions): Promise<boolean>
}

/** A file with its project, as far as that is known. */
type CurseforgeVersion = Pick<CurseforgeDependency, 'file'> & Partial<CurseforgeDependency>
type ModrinthVersion = Pick<ModrinthDependency, 'recommendedVersion'> & Partial<ModrinthDependency>

export type CurseforgeInstaller = Installer<CurseforgeRequest, CurseforgeVersion>
export type ModrinthInstaller = Installer<ModrinthRequest, ModrinthVersion>
export const kCurseforgeInstaller: InjectionKey<CurseforgeInstaller> = Symbol('curseforgeInstaller')
export const kModrinthInstaller: InjectionKey<ModrinthInstaller> = Symbol('modrinthInstaller')

export function useCurseforgeInstaller<File extends ProjectFile>(target: InstallTarget<File>): CurseforgeInstaller {
  const config = injection(kFetchCacheConfig)
  return createInstaller(target, {
    getProjectId: ({ file }) => file.modId,
    getProjectIdOfFile: ({ curseforge }) => curseforge?.projectId,
    getLoaders: ({ file }) => getCurseforgeFileModLoaders(file),
    async findRequired({ file }, fit) {
      const dependencies = await getCached(useCurseforgeFileDependencies(file, fit, config), config)
      return dependencies.filter(({ type }) => type === FileRelationType.RequiredDependency)
    },
    createRequest: ({ file, project }) => ({ fileId: file.id, icon: project?.logo?.url }),
    createMarketRequest: (file) => ({ market: MarketType.CurseForge, file }),
    explain: explainWithheldFile,
  })
}

export function useModrinthInstaller<File extends ProjectFile>(target: InstallTarget<File>): ModrinthInstaller {
  const config = injection(kFetchCacheConfig)
  return createInstaller(target, {
    getProjectId: ({ recommendedVersion }) => recommendedVersion.project_id,
    getProjectIdOfFile: ({ modrinth }) => modrinth?.projectId,
    getLoaders: ({ recommendedVersion }) => recommendedVersion.loaders,
    async findRequired({ recommendedVersion }, fit) {
      const dependencies = await getCached(useModrinthVersionDependencies(recommendedVersion, fit, config), config)
      return dependencies.filter(({ type }) => type === 'required')
    },
    createRequest: ({ recommendedVersion, project }) => ({ versionId: recommendedVersion.id, icon: project?.icon_url ?? undefined }),
    createMarketRequest: (version) => ({ market: MarketType.Modrinth, version }),
  })
}

/** What the markets say in different words. */
interface Market<Request, Version> {
  getProjectId(version: Version): string | number
  getProjectIdOfFile(file: ProjectFile): string | number | undefined
  /** Those that run it. */
  getLoaders(version: Version): string[]
  /** All that must be there too. */
  findRequired(version: Version, fit: GameFit): Promise<Version[]>
  createRequest(version: Version): Request
  createMarketRequest(requests: Request | Request[]): MarketRequest
  /** Makes more of the error when these could not be installed. */
  explain?(versions: Version[], error: unknown): unknown
}

/** On Windows and macOS, names that differ in case alone are those of one file. */
const isSameFile = (a: string, b: string) => a === b || (a.toLowerCase() === b.toLowerCase() && /^(Win|Mac)/.test(navigator.platform))

function createInstaller<Request, Version, File extends ProjectFile>(target: InstallTarget<File>, market: Market<Request, Version>): Installer<Request, Version> {
  const { instancePath, runtime, fit, installed, installFromMarket, uninstall, enable, installRuntime } = target
  return {
    fit,
    install: (files, path = instancePath.value) => installFromMarket({ ...market.createMarketRequest(files), instancePath: path }),
    async installWithDependencies(version, { oldFiles = [], isAlone } = {}) {
      // All that counts is how things were at the click: the user may look at another instance before it is done.
      const [path, versions, game, files] = [instancePath.value, runtime.value, fit.value, installed.value]
      const filesOf = (each: Version) => files.filter((file) => market.getProjectIdOfFile(file) === market.getProjectId(each))

      const given = isRuntimeWithoutLoader(versions) ? await installRuntime(path, versions, market.getLoaders(version)) : []
      if (!given) return false
      const required = isAlone ? [] : await market.findRequired(version, given.length ? { ...game, loaders: given } : game)

      const missing = required.filter((each) => !filesOf(each).length)
      const wanted = [...missing, version]
      const request = { ...market.createMarketRequest(wanted.map(market.createRequest)), instancePath: path }
      const paths = await installFromMarket(request).catch((error) => {
        throw market.explain?.(wanted, error) ?? error
      })

      const unused = required.map(filesOf).flatMap((each) => (each.some(({ enabled }) => enabled) ? [] : each.slice(0, 1)))
      if (unused.length) await enable?.(unused, path)
      // A new version may have the name of the old one, and has then replaced it.
      const replaced = files.filter((file) => (oldFiles.includes(file) || filesOf(version).includes(file)) && !paths.some((each) => isSameFile(each, file.path)))
      if (replaced.length) await uninstall(replaced, path, paths.at(-1)!)
      return true
    },
  }
}
