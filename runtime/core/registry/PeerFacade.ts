import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InjectionKey } from './ObjectFactory.ts'

/** Access to connected players. Registered by `PeerService`, which is created when it is first used. */
interface PeerFacade {
  /** Profile of the connected player with this name or id, as reported by that player's launcher. */
  queryGameProfile(nameOrId: string): GameProfileAndTexture | undefined
  /** URL for downloading a file that a friend shares, from its "peer:" URL. */
  getHttpDownloadUrl(url: string): string
  /** Asks a friend again for files that were listed earlier. Resolves with nothing if they are no longer shared. */
  getSharedNow(files: InstanceFile[]): Promise<InstanceFile[] | undefined>
}

export const kPeerFacade: InjectionKey<PeerFacade> = Symbol('PeerService')
