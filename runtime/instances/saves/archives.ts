import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { ImportSaveException } from '#shared/exceptions/Exception'
import { UnzipTask } from '../../core/tasks/UnzipTask.ts'
import { ZipTask } from '../../core/tasks/ZipTask.ts'
import { isStorable } from '../../files/isStorable.ts'
import { isInside } from '../../files/resolveInside.ts'
import { open, readAllEntries } from '../../files/zip.ts'
import { SESSION_LOCK } from './SaveFolder.ts'

const createRefusal = (message: string) => new AnyError('UnreadableSaveError', message)

/** Phones and consoles play another edition of the game. Its worlds have a `level.dat` too, which tells its own length. */
export async function refuseOtherEdition(save: string): Promise<void> {
  const level = await readFile(join(save, 'level.dat'))
  if (level.length > 8 && level.readUInt32LE(4) === level.length - 8) throw createRefusal('This is a world of another edition of the game.')
}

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
    if (files.some((entry) => entry.isEncrypted())) throw createRefusal('The archive has a password.')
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
