import { createHash, randomUUID } from 'node:crypto'
import type { GameProfile } from '#shared/accounts/UserProfile'

/** What a sign-in gives, for a player whom no server knows. */
export interface OfflineAuthentication {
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
