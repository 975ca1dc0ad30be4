import { chmod, mkdir, unlink } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { task, type TaskRoutine } from '../../core/tasks/TaskRoutine.ts'
import { UnzipTask } from '../../core/tasks/UnzipTask.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { finishFolder, getUnfinishedPath } from '../../files/unfinishedFolder.ts'
import { open, readAllEntries } from '../../files/zip.ts'
import { getDownloadBaseOptions, type DownloadOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { UntarTask } from './UntarTask.ts'
import type { ZuluBuild } from './zuluCatalogue.ts'

/** Installs a Zulu build of Java. The old content of the folder is replaced at the end, as a whole. */
export function installZuluJavaTask(build: ZuluBuild, destination: string, majorVersion: number, options: DownloadOptions) {
  return task(
    'installJre',
    async function () {
      const folder = getUnfinishedPath(destination)
      const archive = `${folder}-${basename(build.url)}`
      await this.yield(
        new DownloadTask({
          ...getDownloadBaseOptions(options),
          url: build.url,
          destination: archive,
          validator: { algorithm: 'sha256', hash: build.sha256 },
          expectedTotal: build.size,
        }).setName('download'),
      )
      // An interrupted install may have left files.
      await removeFolder(folder)
      await mkdir(folder)
      // All entries of a Zulu archive lie in one folder that has the archive's name.
      const topFolder = basename(build.url).replace(/\.(tar\.gz|zip)$/, '/')
      const getName = (entryName: string) => (entryName.startsWith(topFolder) ? entryName.slice(topFolder.length) : entryName)
      if (archive.endsWith('.zip')) await unzip(this, archive, folder, getName)
      else await this.yield(new UntarTask(archive, folder, getName).setName('decompress'))
      await finishFolder(destination)
      await unlink(archive)
    },
    { version: majorVersion },
  )
}

async function unzip(routine: TaskRoutine<unknown>, archive: string, folder: string, getName: (entryName: string) => string) {
  const zip = await open(archive, { lazyEntries: true, autoClose: false })
  try {
    const entries = (await readAllEntries(zip)).filter(({ fileName }) => !fileName.endsWith('/'))
    await routine.yield(new UnzipTask(zip, entries, folder, ({ fileName }) => getName(fileName)).setName('decompress'))
    for (const { fileName, externalFileAttributes } of entries) {
      const mode = externalFileAttributes >>> 16
      if (mode & 0o100) await chmod(join(folder, getName(fileName)), 0o755)
    }
  } finally {
    zip.close()
  }
}
