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
 * The files that CurseForge gives to others as they are here. Its lists hold neither paths nor names: what is disabled, lies
 * deeper or was renamed would come back enabled, elsewhere, or under its old name.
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
  // Whatever it does not tell, the modpack carries itself.
  const answers = await getCurseforgeFiles(
    client,
    others.map(({ metadata }) => metadata!.curseforge!.fileId),
  ).catch(() => [])
  const nameOf = new Map(answers.map(({ id, fileName }) => [id, fileName]))
  return new Set([...unchanged, ...others.filter(({ path, metadata }) => nameOf.get(metadata!.curseforge!.fileId) === basename(path))])
}

/** Whether an address of CurseForge ends with the name. */
function isNamedSo(address: string, name: string): boolean {
  if (!URL.canParse(address)) return false
  const { hostname, pathname } = new URL(address)
  return curseforgeFileHosts.includes(hostname) && [name, encodeURIComponent(name)].includes(basename(pathname))
}
