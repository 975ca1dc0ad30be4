import type { GameProfileAndTexture, UserProfile } from '../accounts/UserProfile.ts'

type GameProfileUpdate = Omit<GameProfileAndTexture, 'textures'> & { textures?: GameProfileAndTexture['textures'] }

export class UserState {
  static readonly stateName = 'UserState'
  static readonly mutations = ['userData', 'gameProfileUpdate', 'userProfileRemove', 'userProfile'] as const

  /** Accounts by id. */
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
      // Needed to refresh the account's access token at its OpenID provider.
      existing.homeAccountId = user.homeAccountId
    } else {
      this.users[user.id] = user
    }
  }
}
