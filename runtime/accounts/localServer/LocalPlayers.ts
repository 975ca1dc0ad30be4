import { createHash } from 'node:crypto'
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

  /** Returns the URL of the skin or cape with a name from `getTextureName`, if an offline account or a friend has it. */
  async findTexture(name: string): Promise<string | undefined> {
    const own = (await this.#getOwnProfiles()).flatMap(({ textures }) => Object.values(textures).map((texture) => texture?.url))
    return [...this.#peerTextures, ...own].find((url) => url && getTextureName(url) === name)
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

/** Name of a skin or cape in its URL for games. Each needs its own, as games store textures by the last part of the URL's path. */
export const getTextureName = (url: string) => createHash('sha1').update(url).digest('hex')

export const toPlainId = (id: string) => id.replaceAll('-', '')

const addDashes = (id: string) => id.replace(/^(\w{8})(\w{4})(\w{4})(\w{4})(\w{12})$/, '$1-$2-$3-$4-$5')
