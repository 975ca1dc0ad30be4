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
import { downloadAppInstallerTask, hintUserDownloadTask } from './byHand.ts'
import { DownloadAsarUpdateTask } from './DownloadAsarUpdateTask.ts'
import type { LauncherAppUpdater } from './LauncherAppUpdater.ts'
import { getRecordFile, type ProgramFolder, type UpdateRecord } from './ProgramFolder.ts'
import { getArchiveName, PLATFORM_WORDS } from './releaseFiles.ts'
import { getUpdateAsarViaBatArgs, startAtExit } from './windowsSwap.ts'

/** What the update host says of the newest release. */
interface Release {
  tag_name: string
  published_at: string
  version: string
  assets: { name: string; browser_download_url: string }[]
}

/** Updates the launcher from the maker's update host. */
export class DesktopUpdater implements LauncherAppUpdater {
  private readonly logger: Logger
  /** The archive that was downloaded and is not installed yet. */
  private readonly pendingUpdate: string
  /** Whether the next start finds the new version. */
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
      // Networks that want a sign-in answer with a page of their own.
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

  /** Whether the launcher may take a release without being asked: a newer one, unless it has already failed here. */
  isFitForAutomaticUpdate({ name, operation }: UpdateInfo): boolean {
    const { record } = this.folder
    return operation === 'asar' && isNewerVersion(name, this.app.version) && !(record?.hasFailed && record.version === name)
  }

  /** Puts the downloaded archive in the place from which the next start takes it. */
  async installAsar(update: UpdateInfo) {
    if (this.isInstalled) return
    const { archive } = this.folder
    this.logger.log(`Install asar on ${this.app.platform.os} ${archive}`)
    await this.describePendingUpdate(update)
    try {
      // What the archive is gets noted last: until then, the version before it starts.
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
      // Not with the arguments of this start, which may ask for a game.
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
    // On every processor this name says that there is an archive. The download then asks for the right one.
    const hasArchive = assets.some(({ name }) => name === getArchiveName(version, platform.os))
    if (!hasArchive || env === 'appimage') return 'manual'
    const isWritable = await tryWriting(dirname(this.folder.archive)).then(
      () => true,
      () => false,
    )
    return isWritable ? 'asar' : 'manual'
  }

  /** Any release that differs from the running one is new, an early one only to those who want such. */
  private async isWanted(name: string): Promise<boolean> {
    const [tag, running] = [name, this.app.version].map((text) => text.replace(/^v/, ''))
    if (tag === running) return false
    return !prerelease(tag) || (await this.app.registry.get(kSettings)).allowPrerelease
  }
}
