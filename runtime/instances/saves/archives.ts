import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { ImportSaveException } from '#shared/exceptions/Exception'
import { toGameFileName } from '#shared/util/fileNames'
import type { RunPart } from '../../core/tasks/FileWork.ts'
import { UnzipTask } from '../../core/tasks/UnzipTask.ts'
import { ZipTask } from '../../core/tasks/ZipTask.ts'
import { isStorable } from '../../files/isStorable.ts'
import { isInside } from '../../files/resolveInside.ts'
import { open, readAllEntries, type Entry } from '../../files/zip.ts'
import { SESSION_LOCK } from './SaveFolder.ts'

const createRefusal = (message: string) => new AnyError('UnreadableSaveError', message)

/** Rejects a world from a phone or console, which have another edition of the game. Its `level.dat` contains its own length. */
export async function refuseOtherEdition(save: string): Promise<void> {
  const level = await readFile(join(save, 'level.dat'))
  if (level.length > 8 && level.readUInt32LE(4) === level.length - 8) throw createRefusal('This is a world of another edition of the game.')
}

/**
 * Unpacks all worlds of an archive. It may contain several, with or without folders around them.
 * @param name of a single world. Several get the names of their folders
 * @returns name of each world, by its path
 */
export async function unpackSaves(archive: string, destination: string, name: string, runPart: RunPart): Promise<Map<string, string>> {
  const refuse = (cause?: Error): never => {
    throw new ImportSaveException({ type: 'instanceImportIllegalSave', path: archive }, cause?.message, { cause })
  }
  const zip = await open(archive).catch(refuse)
  try {
    const entries = await readAllEntries(zip).catch(refuse)
    const roots = findRoots(entries)
    if (roots.size === 0) refuse()
    const places = new Map([...roots].map((root, index) => [root, join(destination, `${index}`)]))
    const files = entries.flatMap((entry) => {
      const root = findRoot(entry.fileName, roots)
      if (root === undefined || entry.fileName.endsWith('/')) return []
      const [place, path] = [places.get(root)!, entry.fileName.slice(root.length)]
      const isWanted = path !== SESSION_LOCK && isStorable(path) && isInside(place, path)
      return isWanted ? { entry, path: join(place, path) } : []
    })
    if (files.some(({ entry }) => entry.isEncrypted())) throw createRefusal('The archive has a password.')
    const paths = new Map(files.map(({ entry, path }) => [entry, path]))
    await runPart(new UnzipTask(zip, [...paths.keys()], destination, (entry) => paths.get(entry)!))
    return new Map([...places].map(([root, place]) => [place, places.size > 1 ? toGameFileName(basename(root), '!') : name]))
  } finally {
    zip.close()
  }
}

/** Folders with a world, each as the beginning of its files' paths: "maps/Island/", or "" for the archive itself. */
function findRoots(entries: Entry[]): Set<string> {
  const levels = entries.filter(({ fileName }) => /(^|\/)level\.dat$/.test(fileName))
  const folders = new Set(levels.map(({ fileName }) => fileName.slice(0, -'level.dat'.length)))
  return new Set([...folders].filter((folder) => findRoot(folder, folders) === folder))
}

/** Outermost world folder around a file, as a world's folder may contain copies of other worlds. */
function findRoot(fileName: string, folders: Set<string>): string | undefined {
  const parents = [...fileName.matchAll(/\//g)].map(({ index }) => fileName.slice(0, index + 1))
  return ['', ...parents].find((folder) => folders.has(folder))
}

/** Packs the content of a world's folder, without the folder itself. */
export async function packSave(save: string, destination: string, runPart: RunPart): Promise<void> {
  const task = new ZipTask(destination)
  await task.includeAs(save, '', SESSION_LOCK)
  await runPart(task)
}
