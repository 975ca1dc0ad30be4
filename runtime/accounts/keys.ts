import type { UserProfile } from '#shared/accounts/UserProfile'
import type { YggdrasilApi } from '#shared/accounts/YggdrasilApi'
import type { InjectionKey } from '../registry/ObjectFactory.ts'

/** The access tokens of the accounts. */
export interface UserTokenStorage {
  get(user: Pick<UserProfile, 'id' | 'authority'>): Promise<string | undefined>
  /** An empty token removes the stored one. */
  put(user: Pick<UserProfile, 'id' | 'authority'>, token: string): Promise<void>
}

/** The authentication servers that the player added. */
export interface YggdrasilServers {
  getYggdrasilServices(): YggdrasilApi[]
}

export const kUserTokenStorage: InjectionKey<UserTokenStorage> = Symbol('UserTokenStorage')
export const kYggdrasilSeriveRegistry: InjectionKey<YggdrasilServers> = Symbol('YggdrasilSeriveRegistry')
