import { constants } from 'node:fs'
import { statfs } from 'node:fs/promises'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { copyFile } from './copyFile.ts'
import type { MissingFile } from './copyPassively.ts'
import { makeFolder } from './makeFolder.ts'
import { removeFolder } from './removeFolder.ts'

/** Rejects if the disk of a folder has too little space for copies of these files. */
export async function requireRoom(files: MissingFile[], folder: string): Promise<void> {
  const size = files.reduce((sum, file) => sum + file.size, 0)
  await makeFolder(folder)
  const { bavail, bsize } = await statfs(folder)
  const room = bavail * bsize
  // Some network drives always report no free space.
  if (room === 0 || size <= room || (await takesNoRoom(files[0]!.path, folder))) return
  const [needed, free] = [size, room].map((bytes) => `${Math.ceil(bytes / 1024 ** 2)} MB`)
  throw new AnyError('NoRoomError', `${folder} has ${free} left for files of ${needed}.`, {}, { needed, free })
}

/** Whether the disk supports copies of files that need no space until they or the original change. */
async function takesNoRoom(file: string, folder: string): Promise<boolean> {
  const copy = join(folder, '.copy')
  const isShared = await copyFile(file, copy, constants.COPYFILE_FICLONE_FORCE).then(
    () => true,
    () => false,
  )
  await removeFolder(copy)
  return isShared
}
