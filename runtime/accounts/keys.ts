import type { UserProfile } from '#shared/accounts/UserProfile'
import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import type { AccountSystem } from './AccountSystem.ts'
import type { YggdrasilSeriveRegistry } from './yggdrasil/YggdrasilSeriveRegistry.ts'

/** Stores the access tokens of the accounts. */
export interface UserTokenStorage {
  get(user: Pick<UserProfile, 'id' | 'authority'>): Promise<string | undefined>
  /** An empty token removes the stored one. */
  put(user: Pick<UserProfile, 'id' | 'authority'>, token: string): Promise<void>
  /** Replaces a token by its renewal. Does nothing if the old token was removed meanwhile, because the account may have been, too. */
  replace(user: Pick<UserProfile, 'id' | 'authority'>, old: string, token: string): Promise<void>
}

export const kUserTokenStorage: InjectionKey<UserTokenStorage> = Symbol('UserTokenStorage')
/** The authentication servers that the user has added. */
export const kYggdrasilSeriveRegistry: InjectionKey<YggdrasilSeriveRegistry> = Symbol('YggdrasilSeriveRegistry')
/** Signs users in at these authentication servers. */
export const kYggdrasilAccountSystem: InjectionKey<AccountSystem> = Symbol('YggdrasilAccountSystem')
/** Signs users in with Microsoft accounts. */
export const kMicrosoftAccountSystem: InjectionKey<AccountSystem> = Symbol('MicrosoftAccountSystem')
