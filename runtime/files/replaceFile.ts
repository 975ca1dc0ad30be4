import { randomInt } from 'node:crypto'
import { existsSync, unlinkSync } from 'node:fs'
import { constants, open, realpath, stat, unlink, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { makeFolder } from './makeFolder.ts'
import { rename } from './rename.js'

interface ReplaceOptions {
  /**
   * Whether to write over the old file when the system refuses to replace it, as Windows does while another program has
   * it open.
   */
  overwrite?: boolean
  /** Who may read it; as for the old file when left out. */
  mode?: number
}

/** For files that may hold what others must not read. */
export const OWNER_ONLY = 0o600

/** In milliseconds: enough for a virus scanner, and little for whoever saves often while an editor holds the file. */
const PATIENCE_BEFORE_OVERWRITE = 300

/** The new files that have not reached their places. Nobody would ever delete them. */
const unfinished = new Set<string>()
process.once('exit', () => {
  try {
    for (const path of unfinished) if (existsSync(path)) unlinkSync(path)
  } catch {
    // That is no reason to end with an error.
  }
})

/** The last write asked for, by path. */
const writes = new Map<string, Promise<void>>()

/**
 * Replaces a whole file in one step: whoever reads it, even after a crash, finds the old content or the new.
 * Writes to one path happen in the order in which they were asked for.
 */
export function replaceFile(path: string, content: Uint8Array | string, options: ReplaceOptions = {}): Promise<void> {
  const previous = writes.get(path) ?? Promise.resolve()
  const write = previous
    .catch(() => {})
    .then(() => replaceNow(path, content, options))
    .finally(() => {
      if (writes.get(path) === write) writes.delete(path)
    })
  writes.set(path, write)
  return write
}

async function replaceNow(path: string, content: Uint8Array | string, { overwrite, mode }: ReplaceOptions) {
  await makeFolder(dirname(path))
  // A link to the file stays a link.
  const target = await realpath(path).catch(() => path)
  const beside = `${target}.${randomInt(2 ** 32)}`
  unfinished.add(beside)
  try {
    await writeSuccessor(target, beside, content, mode)
    await rename(beside, target, overwrite ? PATIENCE_BEFORE_OVERWRITE : undefined)
  } catch (error) {
    await unlink(beside).catch(() => {})
    if ((error as NodeJS.ErrnoException).syscall !== 'rename') throw error
    // Players protect the game's options against all who would change them, and Windows then refuses it.
    const { mode: oldMode = OWNER_ONLY } = (await stat(target).catch(() => undefined)) ?? {}
    if (!(oldMode & constants.S_IWUSR)) throw new AnyError('FileProtectedError', `${path} is write-protected`, { cause: error }, { file: path })
    if (!overwrite) throw error
    await writeFile(path, content)
  } finally {
    unfinished.delete(beside)
  }
}

/** Writes the new file through to the disk, with the owner and the rights of the old one. */
async function writeSuccessor(oldPath: string, path: string, content: Uint8Array | string, mode?: number) {
  const old = await stat(oldPath).catch(() => undefined)
  mode ??= old?.mode
  const file = await open(path, 'w', mode)
  try {
    await file.writeFile(content)
    await file.sync()
    // Not every disk knows owners and rights, and not everybody may give a file away.
    if (old) await file.chown(old.uid, old.gid).catch(() => {})
    if (mode) await file.chmod(mode).catch(() => {})
  } finally {
    await file.close()
  }
}
