import { writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import prerelease from 'semver/functions/prerelease.js'
import { AnyError } from '#shared/exceptions/AnyError'
import { isNewerVersion } from '#shared/updates/isNewerVersion'
import type { UpdateInfo } from '#shared/updates/UpdateInfo'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import { kSettings } from '../../core/registry/keys.ts'
import type { BaseTask } from '../../core/tasks/BaseTask.ts'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { checksum } from '../../files/checksum.ts'
import { moveFile } from '../../files/moveFile.ts'
import { tryWriting } from '../../files/validateDirectory.ts'
import { DownloadAsarUpdateTask } from './DownloadAsarUpdateTask.ts'
import type { LauncherAppUpdater } from './LauncherAppUpdater.ts'
import { downloadAppInstallerTask, hintUserDownloadTask } from './manualUpdate.ts'
import { getRecordFile, type ProgramFolder, type UpdateRecord } from './ProgramFolder.ts'
import { getArchiveName, PLATFORM_WORDS } from './releaseFiles.ts'
import { getUpdateAsarViaBatArgs, startAtExit } from './windowsUpdateScript.ts'

/** Description of the newest release on the update server. */
interface Release {
  tag_name: string
  published_at: string
  version: string
  assets: { name: string; browser_download_url: string }[]
}

export class DesktopUpdater implements LauncherAppUpdater {
  private readonly logger: Logger
  /** Path of a downloaded archive that is not installed yet. */
  private readonly pendingUpdate: string
  /** Whether the next start will use the new version. */
  private isInstalled = false

  constructor(
    private readonly app: LauncherApp,
    private readonly folder: ProgramFolder,
    private readonly baseUrl: string,
  ) {
    this.logger = app.getLogger('DesktopUpdater')
    this.pendingUpdate = join(app.appDataPath, 'pending_update')
  }

  checkUpdateTask(): BaseTask<UpdateInfo> {
    return task('checkUpdate', async () => {
      this.logger.log(`Try get update from selfhost with ${this.baseUrl}`)
      const url = `${this.baseUrl}/latest-${PLATFORM_WORDS[this.app.platform.os]}.json`
      const response = await this.app.fetch(url)
      const text = await response.text()
      // Networks that require a sign-in answer with their own web page.
      if (!response.ok || !/^\s*\{/.test(text)) {
        const { status } = response
        throw new AnyError('UpdateError', `Fail to get update from selfhost: ${text}`, {}, { status, statusCode: status, url })
      }
      const release: Release = JSON.parse(text)
      const operation = await this.chooseOperation(release)
      this.logger.log(`Got operation=${operation} update from selfhost`)
      return {
        name: release.tag_name,
        body: '',
        date: release.published_at,
        files: release.assets.map((asset) => ({ ...asset, url: asset.browser_download_url })),
        newUpdate: await this.isWanted(release.tag_name),
        operation,
      }
    })
  }

  downloadUpdateTask({ operation, name }: UpdateInfo): BaseTask<void> {
    switch (operation) {
      case 'asar':
        return new DownloadAsarUpdateTask(this.app, this.baseUrl, this.pendingUpdate, name)
      case 'appx':
        return downloadAppInstallerTask(this.app)
      case 'manual':
        return hintUserDownloadTask(this.app)
      case 'autoupdater':
        throw new AnyError('UpdateError', 'This launcher has no installer that could update it.')
    }
  }

  async installUpdateAndQuit(update: UpdateInfo) {
    if (update.operation !== 'asar') throw new AnyError('UpdateError', `The launcher cannot install ${update.name} by itself.`)
    await this.quitAndInstallAsar(update)
  }

  /** Whether the launcher may install a release automatically. It has to be newer, and must not have failed to start before. */
  isFitForAutomaticUpdate({ name, operation }: UpdateInfo): boolean {
    const { record } = this.folder
    return operation === 'asar' && isNewerVersion(name, this.app.version) && !(record?.hasFailed && record.version === name)
  }

  /** Moves the downloaded archive to the place where the next start looks for it. */
  async installAsar(update: UpdateInfo) {
    if (this.isInstalled) return
    const { archive } = this.folder
    this.logger.log(`Install asar on ${this.app.platform.os} ${archive}`)
    await this.describePendingUpdate(update)
    try {
      // The file that describes the update is moved last. Until it is there, the next start uses the version before.
      await moveFile(this.pendingUpdate, archive)
      await moveFile(getRecordFile(this.pendingUpdate), getRecordFile(archive))
    } catch (cause) {
      throw new AnyError('UpdateError', `Fail to rename update the file: ${archive}`, { cause })
    }
    this.isInstalled = true
  }

  private async quitAndInstallAsar(update: UpdateInfo) {
    if (this.app.platform.os !== 'windows') {
      await this.installAsar(update)
      // The arguments of this start are not passed on, as they may ask for a launch.
      return this.app.relaunch([])
    }
    await this.describePendingUpdate(update)
    const { command, env } = await getUpdateAsarViaBatArgs(this.folder.archive, this.pendingUpdate, this.app.appDataPath)
    this.logger.log(`Install from windows: ${command.join(' ')}`)
    startAtExit(command, this.app.appDataPath, env)
    this.isInstalled = true
    return this.app.quit()
  }

  private async describePendingUpdate({ name }: UpdateInfo) {
    const sha256 = await checksum(this.pendingUpdate, 'sha256')
    if (!sha256) throw new AnyError('UpdateError', `No update found: ${this.pendingUpdate}`)
    const record: UpdateRecord = { version: name, sha256, replaces: this.folder.build }
    await writeFile(getRecordFile(this.pendingUpdate), JSON.stringify(record))
  }

  private async chooseOperation({ version, assets }: Release): Promise<UpdateInfo['operation']> {
    const { platform, env } = this.app
    if (env === 'appx') return 'appx'
    // Every release with archives has one for x64, so this name tells whether there are any. The download then uses this processor's.
    const hasArchive = assets.some(({ name }) => name === getArchiveName(version, platform.os))
    if (!hasArchive || env === 'appimage') return 'manual'
    const isWritable = await tryWriting(dirname(this.folder.archive)).then(
      () => true,
      () => false,
    )
    return isWritable ? 'asar' : 'manual'
  }

  /** Whether to offer a release: every version but the running one. Prereleases only if the user wants them. */
  private async isWanted(name: string): Promise<boolean> {
    const [tag, running] = [name, this.app.version].map((text) => text.replace(/^v/, ''))
    if (tag === running) return false
    return !prerelease(tag) || (await this.app.registry.get(kSettings)).allowPrerelease
  }
}
