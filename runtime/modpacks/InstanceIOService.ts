/*
 * Brings instances in from other launchers, and takes them out as an archive, as a server folder
 * or onto a server over SSH. The methods check their arguments and leave the long work to tasks,
 * which they hand to one shared executor and wait for. An export wraps its work in a FileWork that
 * names the folders it reads and changes. Within that work, an archive export also takes the locks
 * of the game files it packs, and an upload keeps its SSH connection open exactly as long as the
 * work runs.
 */
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import type { ExportInstanceOptions, ExportServerOptions, InstanceIOServiceMethods, OtherLauncher, OtherLauncherData } from '#shared/services/InstanceIOService'
import { InstanceIOServiceKey } from '#shared/services/keys'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { requireObject, requireString } from '../core/services/requireArgument.ts'
import { FileWork } from '../core/tasks/FileWork.ts'
import { kTaskExecutor, type SubmitTask } from '../core/tasks/keys.ts'
import { LockKey } from '../game/versions/LockKey.ts'
import { MinecraftFolder } from '../game/versions/MinecraftFolder.ts'
import { VersionMetadataService } from '../game/versions/VersionMetadataService.ts'
import { VersionService } from '../game/versions/VersionService.ts'
import { InstanceService } from '../instances/InstanceService.ts'
import { createInstanceArchive } from './export/createInstanceArchive.ts'
import { findServerFolder } from './export/server/findServerFolder.ts'
import { FSInstanceExporter } from './export/server/FSInstanceExporter.ts'
import { SSHInstanceExporter } from './export/ssh/SSHInstanceExporter.ts'
import { SSHManager } from './export/ssh/SSHManager.ts'
import { UploadSSHTask } from './export/ssh/UploadSSHTask.ts'
import { ImportLauncherTask } from './otherLaunchers/ImportLauncherTask.ts'
import { listInstanceFiles } from './otherLaunchers/listInstanceFiles.ts'
import { findModrinthApp } from './otherLaunchers/modrinthApp.ts'
import { readLauncherData } from './otherLaunchers/readLauncherData.ts'

@ExposeServiceKey(InstanceIOServiceKey)
export class InstanceIOService extends AbstractService implements InstanceIOServiceMethods {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(InstanceService) private readonly instances: InstanceService,
    @Inject(VersionService) private readonly versions: VersionService,
    @Inject(VersionMetadataService) private readonly newestVersions: VersionMetadataService,
    @Inject(SSHManager) private readonly ssh: SSHManager,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
  ) {
    super(app)
  }

  /**
   * The app's own game folder answers for any type without a case here, and for a call without a
   * type.
   */
  async getGameDefaultPath(type?: OtherLauncher | 'modrinth-instances') {
    const { host, minecraftDataPath } = this.app
    const modrinth = await findModrinthApp(host)
    if (type === 'modrinth') return modrinth
    if (type === 'modrinth-instances') return join(modrinth, 'profiles')
    return type === 'curseforge' ? join(host.getPath('home'), 'curseforge', 'minecraft') : minecraftDataPath
  }

  async parseLauncherData(path: string, type: OtherLauncher) {
    requireString(path)
    return readLauncherData(path, type, this.newestVersions, await findModrinthApp(this.app.host))
  }

  async importLauncherData(data: OtherLauncherData) {
    requireObject(data)
    // createFilledInstance is handed over without its service, so it must not depend on being
    // called as a method.
    return this.submit(new ImportLauncherTask(data, this.getPath, this.instances.createFilledInstance, this.logger))
  }

  async parseInstanceFiles(path: string, type: OtherLauncher) {
    requireString(path)
    return listInstanceFiles(path, type, this.logger)
  }

  async exportInstance(options: ExportInstanceOptions) {
    requireObject(options)
    // These defaults only choose the locks below, while createInstanceArchive gets the options as
    // they came. Both must agree on what a missing option means, or files would be packed without
    // their lock.
    const { src, destinationPath, includeAssets = true, includeLibraries = true } = options
    const files = { reads: [src], changes: [destinationPath] }
    const work: FileWork<void> = new FileWork('modpack.export', { instance: src }, files, async (_next, runPart) => {
      // Resolved before any lock is taken, as the names of the version locks come from its
      // inheritances.
      const version = await this.versions.resolveLocalVersion(options.version)
      // A version that inherits from 1.20.1, exported without libraries, locks the assets, itself
      // and 1.20.1, provided that its inheritances list both versions.
      const locks = [...(includeAssets ? [LockKey.assets] : []), ...version.inheritances.map(LockKey.version), ...(includeLibraries ? [LockKey.libraries] : [])]
      // Another install would wait for the locks as long as this export is paused, so the export is resumed.
      const goOn = () => void (this.mutex.awaited.some((key) => locks.includes(key)) && work.resume())
      // The locks prevent that the export reads files that an install is still writing.
      await this.mutex.runExclusive(locks, async () => {
        // Both hooks are needed: the first notices installs that were waiting when the pause
        // began, the second those that start to wait during the pause.
        work.onPaused = goOn
        this.mutex.on('wait', goOn)
        try {
          await runPart(await createInstanceArchive(new MinecraftFolder(this.getPath()), version, options))
        } finally {
          // The mutex outlives this export. A listener left behind would go on resuming finished
          // work.
          this.mutex.off('wait', goOn)
        }
      })
    })
    await this.submit(work)
  }

  /**
   * Resolves to the folder that was written, or to undefined after an upload, which leaves no
   * local folder to show.
   */
  async exportInstanceAsServer({ output, options, files }: ExportServerOptions) {
    requireObject(output)
    const { gameDirectory } = options
    // Identifies the selected files: an export of other files is another task, and must not seem to be done with this one.
    const choice = createHash('sha1').update(JSON.stringify(files)).digest('hex')
    if (output.type === 'folder') {
      // Looked up before the work is created, as the work must name the folder it changes. The
      // caller gets this folder too, and not the path it passed.
      const folder = await findServerFolder(output.path, gameDirectory)
      const uses = { reads: [gameDirectory], changes: [folder] }
      const work: FileWork<void> = new FileWork('work.exportServer', { choice }, uses, async (next) => {
        const exporter = new FSInstanceExporter(this.app, this.getPath(), folder, next)
        // The numbers are set on the work before update is called, so whoever hears of the chunk
        // sees the progress that belongs to it.
        exporter.onProgress = (chunk, progress, total) => Object.assign(work, { progress, total }).update(chunk)
        await exporter.exportInstance(options, files)
      })
      await this.submit(work)
      return folder
    }
    const { host, path } = output
    // Host and path are part of the identity, so the same files sent to two servers are two tasks.
    // Only the local folder is named, as nothing on this computer is changed.
    await this.submit(
      new FileWork('server.upload', { choice, host, path }, { reads: [gameDirectory] }, async (_next, runPart) => {
        try {
          await this.ssh.open(output)
          // The task gets a function that opens the SFTP channel, not an open channel, and passes
          // the channel it got to the exporter.
          await runPart(
            new UploadSSHTask(
              () => this.ssh.openSFTP(output),
              async (channel, onProgress) => {
                const exporter = new SSHInstanceExporter(this.app, this.getPath(), output.path, channel)
                exporter.onProgress = onProgress
                await exporter.exportInstance(options, files)
              },
            ),
          )
        } finally {
          // Runs after a failed open or upload as well, so a connection does not stay behind.
          this.ssh.close(output)
        }
      }),
    )
    return undefined
  }
}
