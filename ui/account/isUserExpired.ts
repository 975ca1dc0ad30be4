import { AUTHORITY_DEV } from '#shared/accounts/authorities'
import type { UserProfile } from '#shared/accounts/UserProfile'

/** Offline accounts never expire. */
export const isUserExpired = ({ authority, invalidated, expiredAt }: UserProfile) => authority !== AUTHORITY_DEV && (invalidated || expiredAt < Date.now())
