import { join } from 'node:path'
import pLimit from 'p-limit'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { ResourceFile } from '#shared/resources/Resource'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { getFile } from '../../resources/files.ts'

/** How the digests of an instance's present files are found. They are only asked for when nothing else decides. */
export interface FileProbes {
  getSha1(instancePath: string, file: ResourceFile): Promise<string>
  getCrc32(instancePath: string, file: ResourceFile): Promise<number>
}

/** Most of them only wait for a digest. */
const FILES_AT_ONCE = 16

/**
 * Compares what an instance should have with what is there, and says what to do with each file.
 * @param oldFiles what the last installation put there
 * @param oldInstallTime when it ended; what was written later belongs to the player
 * @param untouched paths that it left alone: only their digests tell whether the player has changed them
 */
export async function computeFileUpdates(
  instancePath: string,
  oldFiles: InstanceFile[],
  newFiles: InstanceFile[],
  oldInstallTime: number | undefined,
  probes: FileProbes,
  untouched: string[] = [],
): Promise<InstanceFileUpdate[]> {
  const oldByPath = new Map(oldFiles.map((file) => [file.path, file]))
  const newByPath = new Map(newFiles.map((file) => [file.path, file]))
  const limit = pLimit(FILES_AT_ONCE)
  const updates = [...new Set([...oldByPath.keys(), ...newByPath.keys()])].map((path) =>
    limit(async (): Promise<InstanceFileUpdate[]> => {
      const [oldFile, newFile] = [oldByPath.get(path), newByPath.get(path)]
      const current = await getFile(join(instancePath, path))
      const isPlayersChoice = oldFile && newFile && isSameFile(oldFile, newFile) ? { isPlayersChoice: true } : {}
      if (!current) return newFile ? [{ file: newFile, operation: 'add', ...isPlayersChoice }] : []

      const digests = rememberDigests(instancePath, current, probes)
      const isTimeless = oldInstallTime === undefined || untouched.includes(path)
      const isChanged = isTimeless ? await differsFromOld(current, oldFile, digests) : current.mtime > oldInstallTime
      if (!newFile) return [{ file: oldFile!, operation: isChanged ? 'backup-remove' : 'remove' }]
      if (isChanged) return [{ file: newFile, operation: 'backup-add', ...isPlayersChoice }]
      if (!(await differsFromNew(current, newFile, digests))) return [{ file: newFile, operation: 'keep' }]
      // Perhaps nobody knows whose the present one is.
      return [{ file: newFile, operation: isChanged === undefined ? 'backup-add' : 'add' }]
    }),
  )
  return (await Promise.all(updates)).flat()
}

function isSameFile(one: InstanceFile, other: InstanceFile): boolean {
  const algorithm = ['sha1', 'crc32'].find((name) => one.hashes[name] && other.hashes[name])
  if (algorithm) return one.hashes[algorithm] === other.hashes[algorithm]
  return !!one.curseforge && one.curseforge.fileId === other.curseforge?.fileId
}

type Digests = ReturnType<typeof rememberDigests>

/** Large files are read once, however often they are compared. */
function rememberDigests(instancePath: string, file: ResourceFile, probes: FileProbes) {
  let sha1: Promise<string> | undefined
  let crc32: Promise<number> | undefined
  return {
    getSha1: () => (sha1 ??= probes.getSha1(instancePath, file)),
    getCrc32: () => (crc32 ??= probes.getCrc32(instancePath, file)),
  }
}

/** Nothing when the old record does not tell enough. */
async function differsFromOld(current: ResourceFile, oldFile: InstanceFile | undefined, digests: Digests) {
  const { hashes = {}, size } = oldFile ?? {}
  if (hashes.sha1) return hashes.sha1 !== (await digests.getSha1())
  if (hashes.crc32) return Number(hashes.crc32) !== (await digests.getCrc32())
  return size ? size !== current.size : undefined
}

async function differsFromNew(current: ResourceFile, { hashes, size }: InstanceFile, digests: Digests) {
  if (size !== undefined && size !== current.size) return true
  if ('sha1' in hashes) return hashes.sha1 !== (await digests.getSha1())
  if (hashes.crc32) return Number(hashes.crc32) !== (await digests.getCrc32())
  return size === undefined
}
