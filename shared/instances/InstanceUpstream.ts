interface ModrinthUpstream {
  type: 'modrinth-modpack'
  projectId: string
  versionId: string
  /** SHA-1 of the modpack's archive. */
  sha1?: string
}

interface CurseforgeUpstream {
  type: 'curseforge-modpack'
  modId: number
  fileId: number
  /** SHA-1 of the modpack's archive. */
  sha1?: string
}

interface FTBUpstream {
  type: 'ftb-modpack'
  id: number
  versionId: number
}

interface PeerUpstream {
  type: 'peer'
  id: string
}

/** Modpack or player from which an instance's files come. */
export type InstanceUpstream = ModrinthUpstream | CurseforgeUpstream | FTBUpstream | PeerUpstream

/** Whether two upstreams are the same project, in any version. */
export function isUpstreamIsSameOrigin(a: InstanceUpstream, b: InstanceUpstream): boolean {
  if (a.type === 'curseforge-modpack' && b.type === 'curseforge-modpack') return a.modId === b.modId
  if (a.type === 'modrinth-modpack' && b.type === 'modrinth-modpack') return a.projectId === b.projectId
  if (a.type === 'ftb-modpack' && b.type === 'ftb-modpack') return a.id === b.id
  if (a.type === 'peer' && b.type === 'peer') return a.id === b.id
  return false
}
