import { randomInt } from 'node:crypto'
import { existsSync, unlinkSync } from 'node:fs'
import { constants, open, realpath, stat, unlink, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { makeFolder } from './makeFolder.ts'
import { rename } from './rename.js'

interface ReplaceOptions {
  /** Whether to overwrite the old file if the system refuses to replace it. Windows does that while another program has the file open. */
  overwrite?: boolean
  /** Permissions of the new file. Without them, it gets those of the old file. */
  mode?: number
}

/** Permissions for files that may contain secrets. */
export const OWNER_ONLY = 0o600

/** How long to try to replace a file before overwriting it, in ms. Enough for a virus scanner, and short for frequent saving. */
const PATIENCE_BEFORE_OVERWRITE = 300

/** Paths of new files that have not replaced the old ones yet. Deleted when the process exits. */
const unfinished = new Set<string>()
process.once('exit', () => {
  try {
    for (const path of unfinished) if (existsSync(path)) unlinkSync(path)
  } catch {
    // An error here must not change the exit code of the process.
  }
})

/** The last requested write to each file, by path. The next one waits for it. */
const writes = new Map<string, Promise<void>>()

/**
 * Replaces a whole file in one step: even after a crash, it has either the old content or the new. Writes to the same path
 * happen in the order of the calls.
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
  // A link to the file has to stay a link.
  const target = await realpath(path).catch(() => path)
  const beside = `${target}.${randomInt(2 ** 32)}`
  unfinished.add(beside)
  try {
    await writeSuccessor(target, beside, content, mode)
    await rename(beside, target, overwrite ? PATIENCE_BEFORE_OVERWRITE : undefined)
  } catch (error) {
    await unlink(beside).catch(() => {})
    if ((error as NodeJS.ErrnoException).syscall !== 'rename') throw error
    // Users write-protect the game's options, so that nothing can change them. Windows then refuses to replace the file.
    const { mode: oldMode = OWNER_ONLY } = (await stat(target).catch(() => undefined)) ?? {}
    if (!(oldMode & constants.S_IWUSR)) throw new AnyError('FileProtectedError', `${path} is write-protected`, { cause: error }, { file: path })
    if (!overwrite) throw error
    await writeFile(path, content)
  } finally {
    unfinished.delete(beside)
  }
}

/** Writes the new version of a file to the disk, with the owner and permissions of the old one. */
async function writeSuccessor(oldPath: string, path: string, content: Uint8Array | string, mode?: number) {
  const old = await stat(oldPath).catch(() => undefined)
  mode ??= old?.mode
  const file = await open(path, 'w', mode)
  try {
    await file.writeFile(content)
    await file.sync()
    // Some disks have no owners and permissions, and some users may not change a file's owner.
    if (old) await file.chown(old.uid, old.gid).catch(() => {})
    if (mode) await file.chmod(mode).catch(() => {})
  } finally {
    await file.close()
  }
}
