import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'

/** What other players are told about the current player. */
export const toPlayerInfo = (profile: GameProfileAndTexture) => ({ ...profile, avatar: profile.textures.SKIN?.url ?? '' })
