import type { GameProfile, GameProfileAndTexture, YggdrasilTexture } from '#shared/accounts/UserProfile'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import type { YggdrasilGameProfile } from './YggdrasilThirdPartyClient.ts'

/** Creates a game profile whose textures are not known yet. */
export function normalizeGameProfile({ id, name }: GameProfile): GameProfileAndTexture {
  return { id, name, textures: { SKIN: { url: '' } } }
}

/** Reads the player's skin and cape in an authentication server's answer. Undefined if it has none. */
export function transformGameProfileTexture({ properties, ...profile }: YggdrasilGameProfile): GameProfileAndTexture | undefined {
  if (!properties.textures) return undefined
  const { textures } = JSON.parse(Buffer.from(properties.textures, 'base64').toString())
  // A player without a skin may have a cape.
  const [SKIN = { url: '' }, CAPE, ELYTRA] = [textures?.SKIN, textures?.CAPE, textures?.ELYTRA].map(readTexture)
  const uploadable = properties.uploadableTextures?.split(',').filter((name) => name === 'skin' || name === 'cape')
  return { ...profile, textures: { SKIN, CAPE, ELYTRA }, uploadable }
}

/** Whether a texture is not at a URL of the launcher itself, by which a server could get any picture on this machine. */
const isOutside = (url: string) => isHttpUrl(url) && new URL(url).hostname !== 'launcher'

/** Copies only known properties of a texture: with an invalid one in `user.json`, the next start would lose the whole account. */
function readTexture(texture: any): YggdrasilTexture | undefined {
  if (typeof texture?.url !== 'string' || !isOutside(texture.url)) return undefined
  const { url, metadata } = texture
  return { url, metadata: metadata && { ...metadata, model: metadata.model === 'slim' ? 'slim' : 'steve' } }
}
