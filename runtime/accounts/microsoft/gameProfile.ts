import type { GameProfileAndTexture, MicrosoftCape, MicrosoftSkin } from '#shared/accounts/UserProfile'
import type { MojangProfile } from './MojangClient.ts'

/** Copies only known properties: with an invalid one in `user.json`, the whole profile would be lost at the next start. */
export function toGameProfile({ id, name, skins = [], capes = [] }: MojangProfile): GameProfileAndTexture {
  const [skin, cape] = [skins[0], capes[0]]
  return {
    id,
    name,
    skins: skins.map(({ id, state, url, variant }): MicrosoftSkin => ({ id, state, url, variant })),
    capes: capes.map(({ id, state, url, alias }): MicrosoftCape => ({ id, state, url, alias })),
    textures: {
      SKIN: { url: skin?.url ?? '', metadata: { model: skin?.variant === 'CLASSIC' ? 'steve' : 'slim' } },
      CAPE: cape && { url: cape.url },
    },
    uploadable: ['skin', 'cape'],
  }
}
