import type { ResourceFile } from '#shared/resources/Resource'
import { toError } from '../core/errors/toError.ts'
import type { ResourceDatabase, ResourceSnapshot } from './database/ResourceDatabase.ts'
import { getDomainedPath } from './files.ts'
import { inSlices } from './inSlices.ts'
import type { ResourceContext } from './ResourceContext.ts'

/** Whether a file is unchanged since it was read. An older modification time also means a change. */
export const isSnapshotValid = (file: FileState, snapshot: ResourceSnapshot | undefined): boolean => snapshot?.ino === file.ino && hasSameState(file, snapshot)

type FileState = Pick<ResourceFile, 'ino' | 'mtime' | 'size'>

const hasSameState = (file: FileState, { mtime, size }: ResourceSnapshot) => mtime === file.mtime && (size ?? file.size) === file.size

/**
 * Finds what the resource index knows about unchanged files, by path. Also recognizes files that were renamed or moved to another
 * disk, and links to files that were read elsewhere.
 */
export async function findSnapshots(files: ResourceFile[], context: ResourceContext): Promise<Map<string, ResourceSnapshot>> {
  const stored = await inSlices(files, (slice) =>
    context.db
      .selectFrom('snapshots')
      .selectAll()
      .where(({ eb, or }) =>
        or([
          eb(
            'domainedPath',
            'in',
            slice.map((file) => getDomainedPath(file.path, context.root)),
          ),
          eb(
            'ino',
            'in',
            slice.map((file) => file.ino),
          ),
        ]),
      )
      .execute(),
  )
  const byPath = new Map(stored.map((snapshot) => [snapshot.domainedPath, snapshot]))
  const byInode = new Map(stored.map((snapshot) => [snapshot.ino, snapshot]))

  const found = new Map<string, ResourceSnapshot>()
  const moved: ResourceSnapshot[] = []
  for (const file of files) {
    const domainedPath = getDomainedPath(file.path, context.root)
    const candidates = [byPath.get(domainedPath), byInode.get(file.ino)]
    const snapshot = candidates.find((candidate) => candidate && hasSameContent(file, candidate, domainedPath))
    if (!snapshot) continue
    const current = { ...snapshot, domainedPath, ino: file.ino }
    found.set(file.path, current)
    if (!isSnapshotValid(file, byPath.get(domainedPath))) moved.push(current)
  }
  if (moved.length > 0) context.writeSoon((db) => storeSnapshots(moved, db))
  return found
}

/** Whether a modification time can identify a file's content. Whole seconds cannot: archives give all their files the same. */
export const isDistinctiveTime = (mtime: number) => mtime % 1000 !== 0

/** Whether an inode number can identify a file. On Windows, many are too large for a JavaScript number, and seem to be equal. */
const isDistinctiveInode = (ino: number) => Number.isSafeInteger(ino)

/** Whether an entry of the resource index probably describes the file's content, even if the file was renamed or moved. */
function hasSameContent(file: ResourceFile, snapshot: ResourceSnapshot, domainedPath: string): boolean {
  if (!hasSameState(file, snapshot)) return false
  if (snapshot.domainedPath === domainedPath) return snapshot.ino === file.ino || isDistinctiveTime(file.mtime)
  return snapshot.ino === file.ino && isDistinctiveInode(file.ino) && isDistinctiveTime(file.mtime)
}

export async function takeSnapshot(file: ResourceFile, context: ResourceContext): Promise<ResourceSnapshot> {
  const { path, size, isDirectory, ino, mtime } = file
  const [sha1, fileType] = await context.hashAndFileType(path, size, isDirectory).catch((failure) => Promise.reject(toError(failure)))
  const snapshot: ResourceSnapshot = { domainedPath: getDomainedPath(path, context.root), ino, mtime, size, fileType, sha1 }
  context.writeSoon(async (db) => {
    await storeSnapshots([snapshot], db)
    // Hard links to the same file have the same content.
    if (isDistinctiveInode(ino)) await db.updateTable('snapshots').set({ mtime, size, fileType, sha1 }).where('ino', '=', ino).execute()
  })
  return snapshot
}

/** Stores what was found in files, in place of earlier results for the same paths. */
async function storeSnapshots(snapshots: ResourceSnapshot[], db: ResourceDatabase): Promise<void> {
  await inSlices(snapshots, (slice) =>
    db
      .insertInto('snapshots')
      .values(slice)
      .onConflict((conflict) =>
        conflict.column('domainedPath').doUpdateSet(({ ref }) => ({
          ino: ref('excluded.ino'),
          mtime: ref('excluded.mtime'),
          size: ref('excluded.size'),
          fileType: ref('excluded.fileType'),
          sha1: ref('excluded.sha1'),
        })),
      )
      .execute(),
  )
}

export async function deleteSnapshots(domainedPaths: string[], db: ResourceDatabase): Promise<void> {
  await inSlices(domainedPaths, (slice) => db.deleteFrom('snapshots').where('domainedPath', 'in', slice).execute())
}
