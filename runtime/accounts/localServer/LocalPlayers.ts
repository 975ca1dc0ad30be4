import { AUTHORITY_DEV } from '#shared/accounts/authorities'
import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import { isInternetAddress } from '#shared/util/isInternetAddress'
import type { ObjectFactory } from '../../core/registry/ObjectFactory.ts'
import { kPeerFacade } from '../../core/registry/PeerFacade.ts'
import { UserService } from '../UserService.ts'

/** Players that no authentication server knows: those of the offline accounts, and friends who play with them. */
export class LocalPlayers {
  /** URLs of friends' textures that were sent to a game. */
  readonly #peerTextures = new Set<string>()

  constructor(private readonly registry: ObjectFactory) {}

  async find(nameOrId: string): Promise<GameProfileAndTexture | undefined> {
    const id = toPlainId(nameOrId)
    const own = (await this.#getOwnProfiles()).find((profile) => profile.name === nameOrId || toPlainId(profile.id) === id)
    return own ?? this.#findPeer(nameOrId)
  }

  /** Whether an offline account or a friend has the skin or cape at this URL. */
  async haveTexture(url: string): Promise<boolean> {
    if (this.#peerTextures.has(url)) return true
    return (await this.#getOwnProfiles()).some(({ textures }) => Object.values(textures).some((texture) => texture?.url === url))
  }

  async #getOwnProfiles(): Promise<GameProfileAndTexture[]> {
    const { users } = await (await this.registry.getOrCreate(UserService)).getUserState()
    const accounts = Object.values(users).filter(({ authority }) => authority === AUTHORITY_DEV)
    return accounts.flatMap(({ profiles }) => Object.values(profiles))
  }

  async #findPeer(nameOrId: string): Promise<GameProfileAndTexture | undefined> {
    if (!this.registry.has(kPeerFacade)) return undefined
    const peers = await this.registry.get(kPeerFacade)
    // The game removes the dashes from players' ids, but friends' ids have them.
    const profile = peers.queryGameProfile(nameOrId) ?? peers.queryGameProfile(addDashes(nameOrId))
    if (!profile) return undefined
    // Friends must not make the launcher read files or devices of this machine and its network.
    const textures = Object.entries(profile.textures).filter(([, texture]) => isInternetAddress(texture.url))
    for (const [, { url }] of textures) this.#peerTextures.add(url)
    return { ...profile, textures: Object.fromEntries(textures) as typeof profile.textures }
  }
}

export const toPlainId = (id: string) => id.replaceAll('-', '')

const addDashes = (id: string) => id.replace(/^(\w{8})(\w{4})(\w{4})(\w{4})(\w{12})$/, '$1-$2-$3-$4-$5')
