/*
 * Adds the skin's address as the avatar, empty without a skin.
 */
import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'

export const toPlayerInfo = (profile: GameProfileAndTexture) => ({ ...profile, avatar: profile.textures.SKIN?.url ?? '' })
