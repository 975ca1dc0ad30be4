import { createHash, randomUUID } from 'node:crypto'
import { AUTHORITY_DEV } from '#shared/accounts/authorities'
import { createUserId } from '#shared/accounts/normalizeUserId'
import type { GameProfile, UserProfile } from '#shared/accounts/UserProfile'

/** Id of the offline account in the launcher's oldest versions, which had only one. */
const FIRST_OFFLINE_USER = createUserId('OFFLINE', AUTHORITY_DEV)

/** Result of an offline sign-in, in the format of authentication servers. */
interface OfflineAuthentication {
  accessToken: string
  clientToken: string
  selectedProfile: GameProfile
  availableProfiles: GameProfile[]
  user: { id: string; username: string }
}

export function offline(username: string, uuid = getOfflineUUID(username)): OfflineAuthentication {
  const selectedProfile = { id: uuid, name: username }
  return {
    accessToken: newToken(),
    clientToken: newToken(),
    selectedProfile,
    availableProfiles: [selectedProfile],
    user: { id: uuid, username },
  }
}

/** The id that the game itself gives to a player who is not signed in. */
export function getOfflineUUID(username: string): string {
  const digest = createHash('md5').update(`OfflinePlayer:${username}`).digest()
  digest[6] = (digest[6] & 0x0f) | 0x30
  digest[8] = (digest[8] & 0x3f) | 0x80
  return digest.toString('hex').replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

export function newToken(): string {
  return randomUUID().replaceAll('-', '')
}

/**
 * Gives each game profile of the oldest offline account the id that the game derives from its name. The oldest versions had random
 * ids, so worlds did not recognise their player.
 */
export function rekeyProfiles(user: UserProfile): UserProfile {
  if (user.id !== FIRST_OFFLINE_USER) return user
  const ids = new Map(Object.entries(user.profiles).map(([id, { name }]) => [id, getOfflineUUID(name)]))
  const profiles = Object.entries(user.profiles).map(([id, profile]) => ({ ...profile, id: ids.get(id)! }))
  return {
    ...user,
    profiles: Object.fromEntries(profiles.map((profile) => [profile.id, profile])),
    selectedProfile: ids.get(user.selectedProfile) ?? user.selectedProfile,
  }
}
