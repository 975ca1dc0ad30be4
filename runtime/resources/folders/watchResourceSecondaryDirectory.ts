/*
 * Supplies a primary folder with the files of a second one. Each comparison looks up the changed
 * files among the snapshots stored for the primary folder, by inode and then by hash, and links or
 * copies those without a match. Comparisons run at creation, after hints from the folder and on
 * `revalidate`.
 */
import { link } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { Mutex } from 'async-mutex'
import { AnyError } from '#shared/exceptions/AnyError'
import type { ResourceFile } from '#shared/resources/Resource'
import { isHardLinked, linkOrCopyFile } from '../../files/links.ts'
import { handleOnlyExists } from '../../files/presence.ts'
import { isUnderDomainedPath } from '../database/isUnderDomainedPath.ts'
import { getDomainedPath } from '../files.ts'
import type { ResourceContext } from '../ResourceContext.ts'
import { deleteSnapshots, takeSnapshot } from '../snapshots.ts'
import { FolderChanges } from './FolderChanges.ts'

/** Links or copies the files of one folder into another, unless that one has them already, under any name. */
export function watchResourceSecondaryDirectory(folder: string, primary: string, context: ResourceContext, onDispose: () => void) {
  const { db, logger, root } = context
  const turns = new Mutex()
  const changes = new FolderChanges(folder, logger, () => void revalidate().catch(logger.warn))

  // Comparisons take turns, because each one builds on what `changes` has seen in the one before.
  const revalidate = () =>
    turns.runExclusive(async () => {
      const { isMissing, gone, changed } = await changes.look()
      // A missing folder reports all its files as gone, but their snapshots are kept for its
      // return.
      if (!isMissing)
        await deleteSnapshots(
          gone.map((path) => getDomainedPath(path, root)),
          db,
        )
      for (const { file } of changed) {
        if (file.isDirectory) continue
        if (!(await isInPrimary(file))) await share(file)
      }
    })

  async function isInPrimary(file: ResourceFile): Promise<boolean> {
    const known = () =>
      db
        .selectFrom('snapshots')
        .select('ino')
        .where(isUnderDomainedPath(getDomainedPath(primary, root)))
        .limit(1)
    // Hard links share an inode, so a match here saves hashing the file.
    if (await known().where('ino', '=', file.ino).executeTakeFirst()) return true
    const { sha1 } = await takeSnapshot(file, context)
    return !!(await known().where('sha1', '=', sha1).executeTakeFirst())
  }

  async function share({ path, fileName }: ResourceFile) {
    const target = join(primary, fileName)
    if (await isHardLinked(path, target)) return
    try {
      await linkOrCopyFile(path, target).catch(() => {
        // Another file already has this name, so the link gets a number.
        const { name, ext } = parse(target)
        // A taken `a.jar` becomes, for example, `a-1700000000000.jar`.
        return link(path, join(primary, `${name}-${Date.now()}${ext}`)).catch(handleOnlyExists)
      })
    } catch (cause) {
      // A file that cannot be shared is only logged, so that the loop goes on to the next one.
      logger.warn(new AnyError('ResourceCopyError', `Fail to copy file resource ${path} to ${target}`, { cause }))
    }
  }

  revalidate().catch(logger.warn)
  return {
    revalidate,
    dispose() {
      onDispose()
      changes.close()
    },
  }
}
