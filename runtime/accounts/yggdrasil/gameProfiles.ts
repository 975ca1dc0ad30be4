import type { GameProfile, GameProfileAndTexture, YggdrasilTexture } from '#shared/accounts/UserProfile'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import type { YggdrasilGameProfile } from './YggdrasilThirdPartyClient.ts'

/** The game profile of a player whose skin is not known yet. */
export function normalizeGameProfile({ id, name }: GameProfile): GameProfileAndTexture {
  return { id, name, textures: { SKIN: { url: '' } } }
}

/** Unpacks what a server says of a player's skin and cape. Gives nothing when the server says nothing of them. */
export function transformGameProfileTexture({ properties, ...profile }: YggdrasilGameProfile): GameProfileAndTexture | undefined {
  if (!properties.textures) return undefined
  const { textures } = JSON.parse(Buffer.from(properties.textures, 'base64').toString())
  // A player without a skin may have a cape.
  const [SKIN = { url: '' }, CAPE, ELYTRA] = [textures?.SKIN, textures?.CAPE, textures?.ELYTRA].map(readTexture)
  const uploadable = properties.uploadableTextures?.split(',').filter((name) => name === 'skin' || name === 'cape')
  return { ...profile, textures: { SKIN, CAPE, ELYTRA }, uploadable }
}

/** By an address of the launcher itself, a server could get any picture of this machine as soon as the player changes the skin. */
const isOutside = (url: string) => isHttpUrl(url) && new URL(url).hostname !== 'launcher'

/** Takes only what the file of the accounts can hold: one wrong value would cost the whole account at the next start. */
function readTexture(texture: any): YggdrasilTexture | undefined {
  if (typeof texture?.url !== 'string' || !isOutside(texture.url)) return undefined
  const { url, metadata } = texture
  return { url, metadata: metadata && { ...metadata, model: metadata.model === 'slim' ? 'slim' : 'steve' } }
}
