interface ModrinthUpstream {
  type: 'modrinth-modpack'
  projectId: string
  versionId: string
  /** Of the modpack file. */
  sha1?: string
}

interface CurseforgeUpstream {
  type: 'curseforge-modpack'
  modId: number
  fileId: number
  /** Of the modpack file. */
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

/** Where the files of an instance came from. */
export type InstanceUpstream = ModrinthUpstream | CurseforgeUpstream | FTBUpstream | PeerUpstream

/** Whether two upstreams name the same project, whatever its version. */
export function isUpstreamIsSameOrigin(a: InstanceUpstream, b: InstanceUpstream): boolean {
  if (a.type === 'curseforge-modpack' && b.type === 'curseforge-modpack') return a.modId === b.modId
  if (a.type === 'modrinth-modpack' && b.type === 'modrinth-modpack') return a.projectId === b.projectId
  if (a.type === 'ftb-modpack' && b.type === 'ftb-modpack') return a.id === b.id
  if (a.type === 'peer' && b.type === 'peer') return a.id === b.id
  return false
}
