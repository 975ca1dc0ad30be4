import { AUTHORITY_DEV, AUTHORITY_MICROSOFT, AUTHORITY_MOJANG } from '#shared/accounts/authorities'
import { normalizeUserId } from '#shared/accounts/normalizeUserId'
import type { UserProfile } from '#shared/accounts/UserProfile'
import { ELYBY_ACCOUNTS } from '#shared/network/services'
import { LITTLESKIN_ACCOUNTS } from '../network/services.ts'
import type { UserTokenStorage } from './keys.ts'

/** An account as any version of the launcher may have stored it. */
type StoredUser = Partial<UserProfile> & { accessToken?: unknown }

/** Authorities of accounts by the names that the launcher's oldest versions stored in their place. */
const earlierServices = new Map([
  ['microsoft', AUTHORITY_MICROSOFT],
  ['mojang', AUTHORITY_MOJANG],
  ['offline', AUTHORITY_DEV],
  ...[LITTLESKIN_ACCOUNTS, ELYBY_ACCOUNTS].map((url) => [new URL(url).host, url] as const),
])

/** Converts stored accounts to the current format, and moves their tokens to the token storage. */
export async function preprocessUserData(stored: object, tokens: UserTokenStorage): Promise<Record<string, StoredUser>> {
  const users: Record<string, StoredUser> = {}
  for (const record of Object.values(stored)) {
    const { accessToken, ...user } = migrateUserProfile(record ?? {}) ?? {}
    if (!user.username) continue
    users[user.id!] = user
    if (typeof accessToken === 'string') await moveToken(user as UserProfile, accessToken, tokens).catch(() => {})
  }
  return users
}

/** Converts an account of any version. Returns undefined if its authority is unknown. */
function migrateUserProfile({ authService = '', ...user }: StoredUser): StoredUser | undefined {
  const authority = user.authority ?? earlierServices.get(authService)
  if (!user.id || !authority || !URL.canParse(authority)) return undefined
  return { expiredAt: -1, ...user, authority, id: normalizeUserId(user.id, authority) }
}

async function moveToken(user: UserProfile, accessToken: string, tokens: UserTokenStorage) {
  if (!(await tokens.get(user))) await tokens.put(user, accessToken)
}
