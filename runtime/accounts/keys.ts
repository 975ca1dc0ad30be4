import type { UserProfile } from '#shared/accounts/UserProfile'
import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import type { AccountSystem } from './AccountSystem.ts'
import type { YggdrasilSeriveRegistry } from './yggdrasil/YggdrasilSeriveRegistry.ts'

/** The access tokens of the accounts. */
export interface UserTokenStorage {
  get(user: Pick<UserProfile, 'id' | 'authority'>): Promise<string | undefined>
  /** An empty token removes the stored one. */
  put(user: Pick<UserProfile, 'id' | 'authority'>, token: string): Promise<void>
  /** Puts a token in the place of the one that it was got for, unless that has gone: the account may have, too. */
  replace(user: Pick<UserProfile, 'id' | 'authority'>, old: string, token: string): Promise<void>
}

export const kUserTokenStorage: InjectionKey<UserTokenStorage> = Symbol('UserTokenStorage')
/** The authentication servers that the player added. */
export const kYggdrasilSeriveRegistry: InjectionKey<YggdrasilSeriveRegistry> = Symbol('YggdrasilSeriveRegistry')
/** Signs players in at these servers. */
export const kYggdrasilAccountSystem: InjectionKey<AccountSystem> = Symbol('YggdrasilAccountSystem')
/** Signs players in with Microsoft accounts. */
export const kMicrosoftAccountSystem: InjectionKey<AccountSystem> = Symbol('MicrosoftAccountSystem')
