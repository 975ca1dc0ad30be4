import type { GameProfileAndTexture, UserProfile } from '../accounts/UserProfile.ts'

/** A game profile that may still lack its textures. */
type GameProfileUpdate = Omit<GameProfileAndTexture, 'textures'> & { textures?: GameProfileAndTexture['textures'] }

/** The accounts that players signed in with. */
export class UserState {
  static readonly stateName = 'UserState'
  static readonly mutations = ['userData', 'gameProfileUpdate', 'userProfileRemove', 'userProfile'] as const

  /** By the accounts' ids. */
  users: Record<string, UserProfile> = {}

  userData({ users }: { users: Record<string, UserProfile> }) {
    this.users = users
  }

  gameProfileUpdate({ profile, userId }: { profile: GameProfileUpdate; userId: string }) {
    const user = this.users[userId]
    if (!user) return
    user.profiles[profile.id] = { ...profile, textures: profile.textures ?? { SKIN: { url: '' } } }
  }

  userProfileRemove(userId: string) {
    delete this.users[userId]
  }

  userProfile(user: UserProfile) {
    const existing = this.users[user.id]
    if (existing) {
      existing.avatar = user.avatar
      existing.expiredAt = user.expiredAt
      existing.profiles = user.profiles
      existing.username = user.username
      existing.selectedProfile = user.selectedProfile
      existing.invalidated = user.invalidated
      // It decides how the account is renewed.
      existing.homeAccountId = user.homeAccountId
    } else {
      this.users[user.id] = user
    }
  }
}
