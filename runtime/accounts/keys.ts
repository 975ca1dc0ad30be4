import type { UserProfile } from '#shared/accounts/UserProfile'
import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import type { AccountSystem } from './AccountSystem.ts'
import type { YggdrasilSeriveRegistry } from './yggdrasil/YggdrasilSeriveRegistry.ts'

export interface UserTokenStorage {
  get(user: Pick<UserProfile, 'id' | 'authority'>): Promise<string | undefined>
  /** An empty token removes the stored one. */
  put(user: Pick<UserProfile, 'id' | 'authority'>, token: string): Promise<void>
  /** Replaces a token by its renewal. Does nothing if the old token was removed meanwhile, as the account may have been, too. */
  replace(user: Pick<UserProfile, 'id' | 'authority'>, old: string, token: string): Promise<void>
}

export const kUserTokenStorage: InjectionKey<UserTokenStorage> = Symbol('UserTokenStorage')
export const kYggdrasilSeriveRegistry: InjectionKey<YggdrasilSeriveRegistry> = Symbol('YggdrasilSeriveRegistry')
export const kYggdrasilAccountSystem: InjectionKey<AccountSystem> = Symbol('YggdrasilAccountSystem')
export const kMicrosoftAccountSystem: InjectionKey<AccountSystem> = Symbol('MicrosoftAccountSystem')
