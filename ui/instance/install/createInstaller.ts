import { toValue, type MaybeRefOrGetter } from 'vue'
import type { Instance, RuntimeVersions } from '#shared/instances/Instance'
import type { JavaRecord } from '#shared/java/JavaRecord'
import type { DiagnoseServiceMethods } from '#shared/services/DiagnoseService'
import type { InstallServiceMethods, MinecraftVersionEntry } from '#shared/services/InstallService'
import type { JavaServiceMethods } from '#shared/services/JavaService'
import type { VersionServiceMethods } from '#shared/services/VersionService'
import { findMatchedVersion, getBareVersion } from '#shared/versions/loaderVersions'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { ServerVersionHeader, VersionHeader } from '#shared/versions/VersionHeader'
import type { CachedFetch } from '../../shell/cache/fetchCache.ts'
import { useForgeVersions, useLabyModManifest, useMinecraftVersions } from '../versionLists/versionLists.ts'
import { sortLibraries } from './diagnoseVersion.ts'
import { findVersionJava } from './findVersionJava.ts'
import { formatOptifine, splitOptifine } from './splitOptifine.ts'

export interface InstallerTools {
  diagnoseService: Pick<DiagnoseServiceMethods, 'diagnoseProfile' | 'diagnoseLibraries'>
  installService: InstallServiceMethods
  versionService: Pick<VersionServiceMethods, 'resolveLocalVersion' | 'refreshVersion' | 'refreshServerVersion'>
  javaService: Pick<JavaServiceMethods, 'installJava' | 'refreshLocalJava'>
  /** Returns one of the lists of versions that can be installed. */
  read<Data>(list: CachedFetch<Data>): Promise<Data>
  instances: MaybeRefOrGetter<readonly Instance[]>
  javas: MaybeRefOrGetter<readonly JavaRecord[]>
  versions: MaybeRefOrGetter<readonly VersionHeader[]>
  servers: MaybeRefOrGetter<readonly ServerVersionHeader[]>
}

export type Installer = ReturnType<typeof createInstaller>

/** Installs the game, its loaders and Java. Most methods return the id of the installed version. */
export function createInstaller(tools: InstallerTools) {
  const { diagnoseService, installService, versionService, javaService, read } = tools

  async function findGame(id: string, errorName: string): Promise<MinecraftVersionEntry> {
    const { versions } = await read(useMinecraftVersions)
    const entry = versions.find((version) => version.id === id)
    if (entry) return entry
    throw Object.assign(new Error(`Cannot find the minecraft version ${id}`), { name: errorName, minecraft: id })
  }

  /** Returns the path of the Java for a version. If there is none, installs it. */
  async function provideJava(version: Pick<ResolvedVersion, 'javaVersion'>, instancePath?: string): Promise<string> {
    const java = findVersionJava(toValue(tools.instances), toValue(tools.javas), version, instancePath)
    return typeof java === 'string' ? java : (await javaService.installJava(java)).path
  }

  /** Returns the id of the installed version with exactly these loaders. */
  async function findInstalled(runtime: RuntimeVersions): Promise<string | undefined> {
    const optifine = runtime.optifine && formatOptifine(runtime)
    const found = findMatchedVersion(toValue(tools.versions), '', { ...runtime, optifine })
    if (found) await versionService.refreshVersion(found.id)
    return found?.id
  }

  async function installForge({ minecraft, forge, neoForged }: RuntimeVersions, java?: string): Promise<string> {
    try {
      if (!forge) return await installService.installNeoForged({ version: neoForged!, minecraft, java })
      return await installService.installForge({ ...(await findForge(minecraft, forge)), java })
    } catch (error) {
      // "ENOENT": the Java that should have run the installer no longer exists, so update the list of Java runtimes.
      if ((error as { code?: string }).code === 'ENOENT') await javaService.refreshLocalJava()
      throw error
    }
  }

  async function findForge(mcversion: string, version: string) {
    // Choose the installer of Forge from the list of its versions. The service can also find one by itself, but less reliably.
    const versions = await read(useForgeVersions(mcversion)).catch(() => [])
    const installer = versions.find((entry) => entry.version === version)?.installer
    return { mcversion, version, installer: installer && { path: installer.path, sha1: installer.sha1 || undefined } }
  }

  /** Completes an interrupted installation of Forge or NeoForge, and restores files that have been deleted since. */
  async function finishForge(id: string, java?: string) {
    const report = await diagnoseService.diagnoseProfile(id, 'client')
    if (report) await installService.installByProfile({ profile: report.installProfile, side: 'client', java })
  }

  /**
   * Installs loaders for a version of the game that is already installed.
   * @param anew whether to install Forge or NeoForge even if it is already installed
   */
  async function installLoaders(runtime: RuntimeVersions, java?: string, anew = false): Promise<string> {
    const { minecraft, forge, neoForged, optifine, fabricLoader, quiltLoader, labyMod } = runtime
    const withForge = { minecraft, forge, neoForged }
    let base: string | undefined
    if (forge || neoForged) {
      base = anew ? undefined : await findInstalled(withForge)
      if (base) await finishForge(base, java)
      else base = await installForge(withForge, java)
    }
    // OptiFine does not run together with these loaders, and the mods of the instance need them.
    const isExcluded = !!(fabricLoader || quiltLoader || labyMod)
    if (optifine && !isExcluded) return installService.installOptifine({ ...splitOptifine(runtime), inheritFrom: base, java })
    if (base) return base
    if (fabricLoader) return installService.installFabric({ loader: fabricLoader, minecraft })
    if (quiltLoader) return installService.installQuilt({ version: quiltLoader, minecraftVersion: minecraft })
    if (labyMod) {
      const manifest = await read(useLabyModManifest)
      return installService.installLabyModVersion({ manifest, minecraftVersion: minecraft })
    }
    return minecraft
  }

  /** Repairs an installed version, including files that its loaders generate. Returns the id of the version to start. */
  async function repair(id: string, runtime: RuntimeVersions, java?: string): Promise<string> {
    await finishForge(id, java)
    const version = await versionService.resolveLocalVersion(id)
    const { optifine, forge } = sortLibraries(await diagnoseService.diagnoseLibraries(version), runtime)
    const whole = optifine || forge ? await installLoaders(runtime, java, !!forge) : id
    await installService.installDependencies(whole, 'client')
    return whole
  }

  /**
   * Installs the game and its loaders with everything that they need.
   * @param instancePath path of the instance whose chosen Java runs the installers of loaders
   */
  async function install(runtime: RuntimeVersions, instancePath?: string): Promise<string> {
    const { minecraft, ...loaders } = runtime
    const game = await findGame(minecraft, 'InstallMinecraftClientError')
    const isPlain = !Object.values(loaders).some(Boolean)
    // With a loader, libraries and assets come last. If the loader cannot be installed, the user learns it before thousands of downloads.
    await (isPlain ? installService.installGame(game) : installService.installMinecraft(game, 'client'))
    const { javaVersion } = await versionService.resolveLocalVersion(minecraft)
    const java = await provideJava({ javaVersion }, instancePath)
    if (isPlain) return minecraft
    const installed = await findInstalled(runtime)
    const id = installed ? await repair(installed, runtime, java) : await installLoaders(runtime, java)
    if (!installed) await installService.installDependencies(id, 'client')
    const version = await versionService.resolveLocalVersion(id)
    // For old versions of the game, LabyMod needs a newer Java than the game itself.
    if (version.javaVersion.majorVersion !== javaVersion.majorVersion) await provideJava(version, instancePath)
    return id
  }

  async function installServer(runtime: RuntimeVersions): Promise<string> {
    const { minecraft, forge, neoForged, fabricLoader, quiltLoader } = runtime
    await installService.installMinecraft(await findGame(minecraft, 'InstallServerError'), 'server')

    const side = 'server'
    const loaders = [
      { type: 'forge', version: forge, install: async (version: string) => installService.installForge({ ...(await findForge(minecraft, version)), side }) },
      { type: 'neoforge', version: neoForged, install: (version: string) => installService.installNeoForged({ version, minecraft, side }) },
      { type: 'fabric', version: fabricLoader, install: (loader: string) => installService.installFabric({ loader, minecraft, side }) },
      {
        type: 'quilt',
        version: quiltLoader,
        install: (version: string) => installService.installQuilt({ version, minecraftVersion: minecraft, side }),
      },
    ]
    const loader = loaders.find(({ version }) => version)
    if (!loader) return minecraft
    const { type, version } = loader
    const installed = toValue(tools.servers).find(
      (server) =>
        server.type === type && server.minecraft === minecraft && getBareVersion(server.version ?? '', minecraft) === getBareVersion(version!, minecraft),
    )
    if (installed) return installed.id
    // Any version of Java can run the installers of Forge and NeoForge.
    if ((forge || neoForged) && !toValue(tools.javas).some(({ valid }) => valid)) {
      await javaService.installJava((await versionService.resolveLocalVersion(minecraft)).javaVersion)
    }
    const id = await loader.install(version!)
    void versionService.refreshServerVersion(id)
    return id
  }

  return { install, installServer, repair, provideJava }
}
