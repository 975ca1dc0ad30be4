import type { ServerVersionHeader, VersionHeader } from '../versions/VersionHeader.ts'

export class LocalVersions {
  static readonly stateName = 'LocalVersions'
  static readonly mutations = ['localVersions', 'localVersionAdd', 'localVersionRemove', 'serverProfileAdd', 'serverProfileRemove'] as const

  /** Installed versions of the game. The entries are frozen, so a change replaces them. */
  local: Readonly<VersionHeader>[] = []
  servers: ServerVersionHeader[] = []

  localVersions(versions: VersionHeader[]) {
    this.local = versions.map((version) => Object.freeze(version))
  }

  localVersionAdd(version: VersionHeader) {
    Object.freeze(version)
    const index = this.local.findIndex(({ id }) => id === version.id)
    if (index === -1) {
      // Replaced by a new array, as sorting in place would briefly drop a version, which subscribers could notice.
      this.local = [...this.local, version].sort((a, b) => a.id.localeCompare(b.id))
    } else {
      this.local[index] = version
    }
  }

  localVersionRemove(id: string) {
    this.local = this.local.filter((version) => version.id !== id)
  }

  serverProfileAdd(server: ServerVersionHeader) {
    const index = this.servers.findIndex(({ id }) => id === server.id)
    if (index === -1) this.servers.push(server)
    else this.servers[index] = server
  }

  serverProfileRemove(id: string) {
    this.servers = this.servers.filter((server) => server.id !== id)
  }
}
