import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'

/** What other players are told of the one who plays here. */
export const toPlayerInfo = (profile: GameProfileAndTexture) => ({ ...profile, avatar: profile.textures.SKIN?.url ?? '' })
