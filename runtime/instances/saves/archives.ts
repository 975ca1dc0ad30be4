import { ImportSaveException } from '#shared/exceptions/Exception'
import { UnzipTask } from '../../core/tasks/UnzipTask.ts'
import { ZipTask } from '../../core/tasks/ZipTask.ts'
import { isStorable } from '../../files/isStorable.ts'
import { isInside } from '../../files/resolveInside.ts'
import { open, readAllEntries } from '../../files/zip.ts'
import { SESSION_LOCK } from './SaveFolder.ts'

/** Unpacks the first world of an archive. People pack worlds with and without the folders around them. */
export async function unpackSave(archive: string, destination: string): Promise<void> {
  const refuse = (cause?: Error): never => {
    throw new ImportSaveException({ type: 'instanceImportIllegalSave', path: archive }, cause?.message, { cause })
  }
  const zip = await open(archive).catch(refuse)
  try {
    const entries = await readAllEntries(zip).catch(refuse)
    const level = entries.find(({ fileName }) => /(^|\/)level\.dat$/.test(fileName)) ?? refuse()
    const root = level.fileName.slice(0, -'level.dat'.length)
    const getName = ({ fileName }: { fileName: string }) => fileName.slice(root.length)
    const files = entries.filter((entry) => {
      const isFile = entry.fileName.startsWith(root) && !entry.fileName.endsWith('/')
      return isFile && getName(entry) !== SESSION_LOCK && isStorable(getName(entry)) && isInside(destination, getName(entry))
    })
    await new UnzipTask(zip, files, destination, getName).startAndWait()
  } finally {
    zip.close()
  }
}

/** Packs what the folder of a world holds. */
export async function packSave(save: string, destination: string): Promise<void> {
  const task = new ZipTask(destination)
  await task.includeAs(save, '', SESSION_LOCK)
  await task.startAndWait()
}
