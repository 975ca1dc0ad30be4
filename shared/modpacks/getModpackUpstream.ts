import type { InstanceUpstream } from '../instances/InstanceUpstream.ts'
import type { ResourceMetadata } from '../resources/ResourceMetadata.ts'

/** Returns a modpack's project on the market that knows its file. The launcher gets other versions of the modpack from there. */
export function getModpackUpstream({ curseforge, modrinth }: Pick<ResourceMetadata, 'curseforge' | 'modrinth'>, sha1: string): InstanceUpstream | undefined {
  if (curseforge) return { type: 'curseforge-modpack', modId: curseforge.projectId, fileId: curseforge.fileId, sha1 }
  if (modrinth) return { type: 'modrinth-modpack', projectId: modrinth.projectId, versionId: modrinth.versionId, sha1 }
  return undefined
}
