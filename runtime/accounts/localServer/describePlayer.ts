import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import { toPlainId } from './LocalPlayers.ts'
import type { SigningKey } from './SigningKey.ts'

/**
 * A player as the game reads them.
 * @param server where the game is to fetch the pictures: it takes them from no other place
 */
export async function describePlayer({ id, name, textures }: GameProfileAndTexture, server: string, key?: SigningKey) {
  // A player without a skin has one with an empty address.
  const known = Object.entries(textures).filter(([, texture]) => texture?.url)
  const served = known.map(([kind, texture]) => [kind, { ...texture, url: `${server}/textures?href=${encodeURIComponent(texture.url)}` }])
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
