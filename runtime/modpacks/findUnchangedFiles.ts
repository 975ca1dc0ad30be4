import { basename } from 'node:path/posix'
import { isOff } from '#shared/instances/switchedMods'
import type { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { modrinthDenyHost as curseforgeFileHosts } from '#shared/modpacks/modrinthHosts'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { ResourceManager } from '../resources/ResourceManager.ts'
import { getCurseforgeFiles } from './formats/curseforgeFiles.ts'

interface ContentFile {
  path: string
  sha1: string
  metadata?: ResourceMetadata
}

/**
 * Returns the files that CurseForge offers unchanged. Its manifest has neither paths nor names, so disabled, moved and renamed
 * files would not be restored as they are.
 */
export async function findUnchangedFiles<File extends ContentFile>(
  client: CurseforgeV1Client,
  resources: Pick<ResourceManager, 'getUriByHash'>,
  files: File[],
): Promise<Set<File>> {
  const known = files.filter(({ path, metadata }) => metadata?.curseforge && path.split('/').length === 2 && !isOff({ path }))
  const addresses = await Promise.all(known.map(({ sha1 }) => resources.getUriByHash(sha1)))
  const unchanged = known.filter(({ path }, index) => addresses[index]!.some((address) => isNamedSo(address, basename(path))))
  const others = known.filter((file) => !unchanged.includes(file))
  // If CurseForge does not answer, the modpack's archive contains the files.
  const answers = await getCurseforgeFiles(
    client,
    others.map(({ metadata }) => metadata!.curseforge!.fileId),
  ).catch(() => [])
  const nameOf = new Map(answers.map(({ id, fileName }) => [id, fileName]))
  return new Set([...unchanged, ...others.filter(({ path, metadata }) => nameOf.get(metadata!.curseforge!.fileId) === basename(path))])
}

/** Whether a URL belongs to CurseForge and ends with the file's name. */
function isNamedSo(address: string, name: string): boolean {
  if (!URL.canParse(address)) return false
  const { hostname, pathname } = new URL(address)
  return curseforgeFileHosts.includes(hostname) && [name, encodeURIComponent(name)].includes(basename(pathname))
}
