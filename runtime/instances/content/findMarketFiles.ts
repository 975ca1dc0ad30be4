import { CURSEFORGE_GAME_ID, HashAlgo } from '#shared/market/curseforge'
import type { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import type { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import type { Resource } from '#shared/resources/Resource'
import type { Logger } from '../../core/logs/Logger.ts'
import type { ResourceMetadataUpdate } from '../../resources/ResourceContext.ts'

/** Maximum number of files that are read at once for CurseForge's fingerprints. */
const FINGERPRINTS_AT_ONCE = 8

export async function findModrinthVersions(files: Resource[], client: ModrinthV2Client): Promise<ResourceMetadataUpdate[]> {
  const versions = await client.getProjectVersionsByHash(files.map(({ hash }) => hash))
  return files.flatMap(({ hash }) => {
    const version = versions[hash]
    return version ? [{ hash, metadata: { modrinth: { projectId: version.project_id, versionId: version.id } } }] : []
  })
}

export async function findCurseforgeFiles(
  files: Resource[],
  client: CurseforgeV1Client,
  getFingerprint: (file: Resource) => Promise<number>,
  logger: Logger,
): Promise<ResourceMetadataUpdate[]> {
  const byFingerprint = new Map<number, Resource>()
  for (let start = 0; start < files.length; start += FINGERPRINTS_AT_ONCE) {
    const chunk = files.slice(start, start + FINGERPRINTS_AT_ONCE)
    const fingerprints = await Promise.all(chunk.map(getFingerprint))
    for (const [index, file] of chunk.entries()) {
      const fingerprint = fingerprints[index]!
      const first = byFingerprint.get(fingerprint)
      if (first) logger.warn(`Duplicated fingerprint ${fingerprint} for ${file.path} and ${first.path}`)
      else byFingerprint.set(fingerprint, file)
    }
  }

  const { exactMatches } = await client.getFingerprintsMatchesByGameId(CURSEFORGE_GAME_ID, [...byFingerprint.keys()])
  return exactMatches.flatMap(({ file }) => {
    const sha1 = file.hashes.find(({ algo }) => algo === HashAlgo.Sha1)?.value
    const hash = byFingerprint.get(file.fileFingerprint)?.hash ?? files.find((each) => each.hash === sha1)?.hash
    return hash ? [{ hash, metadata: { curseforge: { projectId: file.modId, fileId: file.id } } }] : []
  })
}
