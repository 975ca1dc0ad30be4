import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InjectionKey } from './ObjectFactory.ts'

/** What the main process asks about connected players. It is there once the multiplayer view has been used. */
interface PeerFacade {
  /** The connected player with this name or id, as the player's own launcher describes them. */
  queryGameProfile(nameOrId: string): GameProfileAndTexture | undefined
  /** Where to download a file that a peer shares, from its "peer:" address. */
  getHttpDownloadUrl(url: string): string
  /** Files of a peer as they are shared now, which may be long after they were first asked for; nothing when they are not. */
  getSharedNow(files: InstanceFile[]): Promise<InstanceFile[] | undefined>
}

export const kPeerFacade: InjectionKey<PeerFacade> = Symbol('PeerService')
