import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import { getTextureName, toPlainId } from './LocalPlayers.ts'
import type { SigningKey } from './SigningKey.ts'

/**
 * Describes a player in the format of the game.
 * @param server URL under which the game can load the textures: it accepts them from no other server
 */
export async function describePlayer({ id, name, textures }: GameProfileAndTexture, server: string, key?: SigningKey) {
  // Players without a skin have one with an empty URL.
  const known = Object.entries(textures).filter(([, texture]) => texture?.url)
  const served = known.map(([kind, texture]) => [kind, { ...texture, url: `${server}/textures/${getTextureName(texture.url)}` }])
  const payload = { timestamp: Date.now(), profileId: id, profileName: name, textures: Object.fromEntries(served) }
  const value = Buffer.from(JSON.stringify(payload)).toString('base64')
  return {
    id: toPlainId(id),
    name,
    properties: [
      { name: 'uploadableTextures', value: 'skin,cape' },
      { name: 'textures', value, signature: await key?.sign(value) },
    ],
  }
}
