import type { UserProfile } from '#shared/accounts/UserProfile'
import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import type { AccountSystem } from './AccountSystem.ts'
import type { YggdrasilSeriveRegistry } from './yggdrasil/YggdrasilSeriveRegistry.ts'

export interface UserTokenStorage {
  get(user: Pick<UserProfile, 'id' | 'authority'>): Promise<string | undefined>
  /** Stores an account's access token. An empty one removes the stored token. */
  put(user: Pick<UserProfile, 'id' | 'authority'>, token: string): Promise<void>
  /** Replaces an access token by its renewal. Does nothing if the old one was removed meanwhile, as the account may have been. */
  replace(user: Pick<UserProfile, 'id' | 'authority'>, old: string, token: string): Promise<void>
}

export const kUserTokenStorage: InjectionKey<UserTokenStorage> = Symbol('UserTokenStorage')
export const kYggdrasilSeriveRegistry: InjectionKey<YggdrasilSeriveRegistry> = Symbol('YggdrasilSeriveRegistry')
export const kYggdrasilAccountSystem: InjectionKey<AccountSystem> = Symbol('YggdrasilAccountSystem')
export const kMicrosoftAccountSystem: InjectionKey<AccountSystem> = Symbol('MicrosoftAccountSystem')
