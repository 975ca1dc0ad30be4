import { createReadStream } from 'node:fs'
import { chmod, stat, unlink } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { makeFolder } from '../../files/makeFolder.ts'
import { exists, readdirIfPresent } from '../../files/presence.ts'
import type { LauncherApp } from '../LauncherApp.ts'
import { ZipTask } from '../tasks/ZipTask.ts'
import { formatLogMessage, getMessageFromError } from './formatLog.ts'
import { kLogRoot } from './keys.ts'
import { getOlderPath, LogSink, type LogLevel } from './LogSink.ts'

const CLEANUP_DELAY = 60 * 1000
const MAX_ZIP_AGE = 7 * 24 * 60 * 60 * 1000

/** Writes the log records of the main process into one file for each destination. */
export function pluginLogConsumer(app: LauncherApp) {
  const root = resolve(app.appDataPath, 'logs')
  const sinks = new Map<string, LogSink>()
  let hasFailure = false

  const folder = makeFolder(root).then(() => root)
  // Other users of the machine must not read the logs: they tell who plays, and where. Some file systems have no permissions.
  void folder.then(() => chmod(root, 0o700)).catch(() => {})
  // If the log file cannot be created, the sink would keep all lines in memory.
  const openSink = (sink: LogSink) => sink.init(folder).catch(() => sink.dispose())

  function write(level: LogLevel, destination: string, tag: string, message: string) {
    let sink = sinks.get(destination)
    if (!sink) {
      sinks.set(destination, (sink = new LogSink(destination)))
      void openSink(sink)
    }
    sink.write(level, `[${tag}] ${message}`)
  }

  app.logEmitter.on('info', (destination, tag, message, ...args) => write('INFO', destination, tag, formatLogMessage(message, args)))
  app.logEmitter.on('warn', (destination, tag, message, ...args) => write('WARN', destination, tag, formatLogMessage(message, args)))
  app.logEmitter.on('failure', (destination, tag, error) => {
    hasFailure = true
    write('ERROR', destination, tag, getMessageFromError(error))
  })
  app.logEmitter.release()

  void folder.then(() => {
    app.getLogger('LogConsumer').log(`Set log root to ${root}`)
    app.registry.register(kLogRoot, root)
  })

  setTimeout(() => void removeOldZips(root), CLEANUP_DELAY).unref()

  app.registryDisposer(async () => {
    if (hasFailure) await keepLogs(root, [...sinks.values()]).catch(() => {})
    await Promise.all([...sinks.values()].map((sink) => sink.dispose()))
  })
}

/** Zips the logs of a run with errors, as the next run replaces them. */
async function keepLogs(root: string, sinks: LogSink[]) {
  const task = new ZipTask(join(root, `${new Date().toISOString().replaceAll(':', '!')}.zip`))
  for (const sink of sinks) {
    await sink.flush()
    if (!sink.path) continue
    const older = getOlderPath(sink.path)
    if (await exists(older)) task.addReadStream(createReadStream(older), `logs/${basename(older)}`)
    task.addReadStream(createReadStream(sink.path), `logs/${sink.name}.log`)
  }
  await task.startAndWait()
}

async function removeOldZips(root: string) {
  const names = await readdirIfPresent(root).catch(() => [])
  for (const path of names.filter((name) => name.endsWith('.zip')).map((name) => join(root, name))) {
    try {
      const { mtimeMs } = await stat(path)
      if (Date.now() - mtimeMs > MAX_ZIP_AGE) await unlink(path)
    } catch {
      // The old archive is already gone, or the next run will delete it.
    }
  }
}
