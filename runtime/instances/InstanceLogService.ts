/*
 * Gives access to the logs and crash reports in two subfolders of an instance. Names are resolved
 * within their folder before a file is touched, and text is read by `readLog` with the injected
 * worker. Reading answers with an empty text when it fails, whereas showing and removing pass on
 * the error for a name that leads outside.
 */
import { stat, unlink } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceLogServiceMethods } from '#shared/services/InstanceLogService'
import { InstanceLogServiceKey } from '#shared/services/keys'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { LauncherAppKey } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { Singleton } from '../core/services/Singleton.ts'
import { ENOENT_ERROR, handleOnlyNotFound, isSystemError, readdirIfPresent } from '../files/presence.ts'
import { resolveInside } from '../files/resolveInside.ts'
import { kEncodingWorker, type EncodingWorker } from '../game/launch/output/EncodingWorker.ts'
import { readLog } from './readLog.ts'

/**
 * `resolveInside` throws for a name such as "../options.txt".
 */
const getLogPath = (instancePath: string, name: string) => resolveInside(join(instancePath, 'logs'), name)
const getCrashPath = (instancePath: string, name: string) => resolveInside(join(instancePath, 'crash-reports'), name)
/**
 * Makes one key of all arguments. JSON keeps ("a", "b,c") and ("a,b", "c") apart, which joining
 * them with commas would not.
 */
const byFile = (...args: unknown[]) => JSON.stringify(args)

@ExposeServiceKey(InstanceLogServiceKey)
export class InstanceLogService extends AbstractService implements InstanceLogServiceMethods {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kEncodingWorker) private readonly worker: EncodingWorker,
  ) {
    super(app)
  }

  @Singleton(byFile)
  async listLogs(instancePath: string) {
    const names = await readdirIfPresent(join(instancePath, 'logs'))
    return names.filter((name) => /\.(gz|txt|log)$/.test(name))
  }

  /**
   * `since` is in milliseconds since 1970. With 5000, a log last changed at 4000 gives an empty
   * text and is not read.
   */
  @Singleton(byFile)
  async getLogContent(instancePath: string, name: string, since = 0) {
    try {
      const path = getLogPath(instancePath, name)
      // Without this `await`, a rejection of `readLog` would bypass the `catch` and reach the
      // caller.
      return (await stat(path)).mtimeMs < since ? '' : await readLog(path, this.worker)
    } catch {
      return ''
    }
  }

  @Singleton(byFile)
  async removeLog(instancePath: string, name: string) {
    // Stands outside the handling of errors below, so a name that leads outside still rejects.
    const path = getLogPath(instancePath, name)
    this.log(`Remove log ${path}`)
    // Some systems cannot delete a log that the game has open. It then stays in the list.
    await unlink(path).catch(() => {})
  }

  showLog(instancePath: string, name: string) {
    this.app.shell.showItemInFolder(getLogPath(instancePath, name))
  }

  @Singleton(byFile)
  async listCrashReports(instancePath: string) {
    const names = await readdirIfPresent(join(instancePath, 'crash-reports'))
    return names.filter((name) => /\.(gz|txt)$/.test(name))
  }

  @Singleton(byFile)
  async getCrashReportContent(instancePath: string, nameOrPath: string) {
    try {
      // Trimmed first, as a path behind a space would not count as absolute.
      const name = nameOrPath.trim()
      return await readLog(isAbsolute(name) ? name : getCrashPath(instancePath, name), this.worker)
    } catch (cause) {
      // A report that is gone is an ordinary case and gives just an empty text. Other failures are
      // logged with their cause as well.
      if (!isSystemError(cause, ENOENT_ERROR)) {
        this.error(new AnyError('GetCrashContentError', `Fail to get log content "${nameOrPath}"`, { cause }))
      }
      return ''
    }
  }

  @Singleton(byFile)
  async removeCrashReport(instancePath: string, name: string) {
    const path = getCrashPath(instancePath, name)
    this.log(`Remove crash report ${path}`)
    // Stricter than `removeLog`: only a missing file is accepted, and any other failure reaches
    // the caller.
    await unlink(path).catch(handleOnlyNotFound)
  }

  showCrash(instancePath: string, name: string) {
    this.app.shell.showItemInFolder(getCrashPath(instancePath, name))
  }
}
