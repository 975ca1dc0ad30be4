import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import type { InjectionKey } from './ObjectFactory.ts'

/** What the main process asks about connected players. It is there once the multiplayer view has been used. */
export interface PeerFacade {
  /** The connected player with this name or id, as the player's own launcher describes them. */
  queryGameProfile(nameOrId: string): GameProfileAndTexture | undefined
  /** Where to download a file that a peer shares, from its "peer:" address. */
  getHttpDownloadUrl(url: string): string
}

export const kPeerFacade: InjectionKey<PeerFacade> = Symbol('PeerService')
