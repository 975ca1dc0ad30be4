import { join, relative, sep } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { exists } from '../../../files/presence.ts'
import { resolveInside } from '../../../files/resolveInside.ts'
import { findServerJars } from '../../../game/install/forge/serverJars.ts'
import { LaunchService } from '../../../game/launch/LaunchService.ts'
import { MinecraftFolder } from '../../../game/versions/MinecraftFolder.ts'
import { VersionService } from '../../../game/versions/VersionService.ts'
import { createStartScripts } from './startScripts.ts'

/** Turns an instance into the folder of a server that runs by itself, wherever that folder is. */
export abstract class InstanceExporter {
  /** @param chunk the bytes that have just been written */
  onProgress: (chunk: number, progress: number, total: number) => void = () => {}

  constructor(
    protected readonly app: LauncherApp,
    private readonly dataRoot: string,
  ) {}

  /** @param to the path in the server's folder */
  protected abstract copyFile(from: string, to: string): void
  protected abstract emitFile(path: string, content: string): void
  /** Completes when everything is there. */
  protected abstract end(): Promise<void>

  async exportInstance(request: LaunchRequest, files: InstanceFile[]): Promise<void> {
    const [versions, launcher] = await Promise.all([this.app.registry.getOrCreate(VersionService), this.app.registry.getOrCreate(LaunchService)])
    const version = await versions.resolveServerVersion(request.version)
    const options = await launcher.generateServerOptions('', { ...request, java: 'java' }, version)
    const folder = new MinecraftFolder(this.dataRoot)
    const serverFolder = join(request.gameDirectory, 'server')

    const libraries = new Set([
      ...version.libraries.map(({ download }) => download.path),
      relative(folder.libraries, folder.getVersionJar(version.minecraftVersion, 'server')).replaceAll(sep, '/'),
      ...(await findServerJars(folder, request.version, version.arguments.jvm)),
    ])
    for (const path of libraries) this.copyFile(folder.getLibraryByPath(path), join('libraries', path))
    for (const { path } of files) {
      // A mod may have come to the game since the server's last start.
      const mod = path.startsWith('mods/') ? resolveInside(request.gameDirectory, path) : undefined
      this.copyFile(mod && (await exists(mod)) ? mod : resolveInside(serverFolder, path), path)
    }
    if (version.jar) this.copyFile(folder.getLibraryByPath(version.jar), 'server.jar')

    const scripts = createStartScripts({
      ...options,
      javaPath: 'java',
      serverExectuableJarPath: options.serverExectuableJarPath && 'server.jar',
    })
    for (const [name, content] of Object.entries(scripts)) this.emitFile(name, content)
    await this.end()
  }
}
