import { AUTHORITY_MICROSOFT } from '#shared/accounts/authorities'
import type { UserProfile } from '#shared/accounts/UserProfile'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import { UserException } from '#shared/exceptions/Exception'
import { UserServiceKey } from '#shared/services/keys'
import type { LoginOptions, RefreshUserOptions, UploadSkinOptions, UserServiceEvents, UserServiceMethods } from '#shared/services/UserService'
import type { SharedState } from '#shared/state/StateClass'
import { UserState } from '#shared/state/UserState'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey } from '../core/registry/keys.ts'
import { KeyringError } from '../core/secrets/SecretStorage.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { Lock } from '../core/services/Lock.ts'
import { requireObject, requireString } from '../core/services/requireArgument.ts'
import { Singleton } from '../core/services/Singleton.ts'
import { StatefulService } from '../core/services/StatefulService.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { CancelledError } from '../core/tasks/BaseTask.ts'
import { unlessAborted } from '../core/tasks/unlessAborted.ts'
import { replaceFile } from '../files/replaceFile.ts'
import { DownloadTask } from '../network/download/DownloadTask.ts'
import { PngValidator } from '../network/download/validators.ts'
import { kDownloadOptions } from '../network/keys.ts'
import type { AccountSystem, Announce, SignIn } from './AccountSystem.ts'
import { kMicrosoftAccountSystem, kUserTokenStorage, kYggdrasilAccountSystem, kYggdrasilSeriveRegistry, type UserTokenStorage } from './keys.ts'
import { ensureLauncherProfile, readLauncherAccounts } from './launcherProfiles.ts'
import { kModrinthAccount } from './modrinth/ModrinthAccount.ts'
import { normalizeSkinData } from './normalizeSkinData.ts'
import { Renewals } from './Renewals.ts'
import { SignInEndedError } from './SignInEndedError.ts'
import { UserFile } from './UserFile.ts'
import type { YggdrasilSeriveRegistry } from './yggdrasil/YggdrasilSeriveRegistry.ts'

const MODRINTH_SCOPES = ['USER_READ_EMAIL', 'USER_READ', 'USER_WRITE', 'COLLECTION_CREATE', 'COLLECTION_READ', 'COLLECTION_WRITE', 'COLLECTION_DELETE']

@ExposeServiceKey(UserServiceKey)
export class UserService extends StatefulService<SharedState<UserState>> implements UserServiceMethods {
  readonly #file: UserFile
  readonly #systems = new Map<string, AccountSystem>()
  readonly #renewals = new Renewals()
  #login?: AbortController
  #refreshes = new AbortController()

  /** Sets the system that signs users in at an authority, such as Microsoft. A property, because pages can call every method. */
  readonly registerAccountSystem = (authority: string, system: AccountSystem) => void this.#systems.set(authority, system)

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(ServiceStateManager) states: ServiceStateManager,
    @Inject(kUserTokenStorage) private readonly tokens: UserTokenStorage,
    @Inject(kYggdrasilAccountSystem) private readonly yggdrasil: AccountSystem,
    @Inject(kYggdrasilSeriveRegistry) private readonly servers: YggdrasilSeriveRegistry,
    @Inject(kMicrosoftAccountSystem) microsoft: AccountSystem,
  ) {
    super(
      app,
      () => states.registerStatic(new UserState(), UserServiceKey),
      () => this.#start(),
    )
    // Registered here, because Microsoft accounts have to be known before the first account is refreshed, and before pages ask.
    this.registerAccountSystem(AUTHORITY_MICROSOFT, microsoft)
    this.#file = new UserFile(this.getAppDataPath('user.json'), () => this.state.users, this.logger)
    app.registryDisposer(() => this.#file.save())
    app.registryDisposer(() => this.#renewals.close())
    servers.on('added', ({ url, authlibInjector }) => {
      const name = authlibInjector?.meta.serverName || new URL(url).host
      this.emit('auth-profile-added' satisfies keyof UserServiceEvents, name)
    })
  }

  /** The first Microsoft account, with a valid token. A property, because pages can call every method. */
  readonly getOfficialUserProfile = async (): Promise<(UserProfile & { accessToken?: string }) | undefined> => {
    await this.initialize()
    const user = Object.values(this.state.users).find(({ authority }) => authority === AUTHORITY_MICROSOFT)
    if (!user) return undefined
    await this.refreshUser(user.id)
    return { ...user, accessToken: await this.tokens.get(user) }
  }

  async getUserState() {
    await this.initialize()
    return this.state
  }

  @Lock('login')
  async login(options: LoginOptions) {
    requireObject(options)
    await this.initialize()
    this.emit('user-login' satisfies keyof UserServiceEvents, options.authority)
    const { authority, username } = options
    const system = this.#systems.get(authority) ?? this.yggdrasil
    const isKnown = Object.values(this.state.users).some((user) => user.authority === authority && user.username === username)
    const { signal } = (this.#login = new AbortController())
    const signIn = await system.login(options, signal, this.#announce, isKnown).finally(() => (this.#login = undefined))
    signal.throwIfAborted()
    this.#renewals.drop(signIn.user.id)
    await this.#keep(signIn)
    return signIn.user
  }

  async abortLogin() {
    this.#login?.abort(new CancelledError())
  }

  // Silent renewals must not wait for another call in which the user signs in with a browser.
  @Singleton((userId: string, { silent = true }: RefreshUserOptions = {}) => (silent ? userId : `${userId} interactively`))
  async refreshUser(userId: string, options: RefreshUserOptions = {}) {
    const { silent = true } = options
    const { signal } = this.#refreshes
    await this.initialize()
    const user = this.state.users[userId]
    if (!user) return this.log('Skip refresh user status as the user is empty.')
    try {
      const renewal = this.#renew(user, options).catch((error) => {
        if (silent || signal.aborted || !(error instanceof SignInEndedError)) throw error
        return this.#signInAgain(user, signal)
      })
      await unlessAborted(renewal, signal)
    } catch (error) {
      // Without a keyring, the user can still sign in again. The account is valid again once the keyring is back.
      if (!(error instanceof SignInEndedError) && (silent || !(error instanceof KeyringError))) throw error
      throw new UserException({ type: 'userAccessTokenExpired' }, `${user.username} has to sign in again`)
    }
  }

  async abortRefresh() {
    this.#refreshes.abort(new CancelledError())
    this.#refreshes = new AbortController()
  }

  @Lock('uploadSkin')
  async uploadSkin(options: UploadSkinOptions) {
    requireObject(options)
    await this.initialize()
    const user = this.state.users[options.userId]
    const profile = user?.profiles[options.gameProfileId || user.selectedProfile]
    if (!profile) {
      const profilesIds = Object.keys(user?.profiles ?? {})
      throw new InternalError('UploadSkinError', 'Unknown game profile.', undefined, { profilesIds })
    }
    const system = this.#systems.get(user.authority) ?? this.yggdrasil
    // The account's token may have expired since the launcher was started.
    await this.refreshUser(user.id)
    const { userId, skin, cape } = options
    // Cape and skin are changed one after the other: if the server refuses the second, the first is still saved.
    for (const change of [{ cape }, { skin }]) {
      if (Object.values(change)[0] === undefined) continue
      const { profiles } = await system.setSkin(user, profile, { userId, ...change })
      this.#edit(user.id, { profiles })
    }
  }

  async saveSkin({ url, path }: { url: string; path: string }) {
    requireString(url)
    requireString(path)
    const skin = await normalizeSkinData(url, this.app.protocol)
    if (typeof skin !== 'string') return replaceFile(path, skin)
    const options = await this.app.registry.get(kDownloadOptions)
    await new DownloadTask({ ...options, url: skin, destination: path, validator: new PngValidator(), skipPrevalidate: true }).startAndWait()
  }

  async removeUser(user: UserProfile) {
    requireObject(user)
    await this.initialize()
    const removed = this.state.users[user.id]
    if (!removed) return
    this.#renewals.drop(user.id)
    this.state.userProfileRemove(user.id)
    // Without this, anybody who types the name of the removed account would be signed in without a password.
    await Promise.all([this.tokens.put(removed, ''), this.#findSystem(removed)?.forget(removed)])
  }

  async removeUserGameProfile({ id }: UserProfile, gameProfileId: string) {
    await this.initialize()
    const { [gameProfileId]: _removed, ...profiles } = this.state.users[id]?.profiles ?? {}
    this.#edit(id, { profiles })
  }

  @Lock(({ id }: UserProfile) => getTokenLock(id))
  async selectUserGameProfile({ id }: UserProfile, gameProfileId: string) {
    await this.initialize()
    // The record of the account that a page passes may be outdated.
    const user = this.state.users[id]
    const player = user?.profiles[gameProfileId]
    if (!player) return
    try {
      await this.#findSystem(user)?.choosePlayer?.(user, player)
    } catch (error) {
      if (!(error instanceof SignInEndedError)) throw error
      throw new UserException({ type: 'userAccessTokenExpired' }, `${user.username} has to sign in again to play as ${player.name}`)
    }
    this.#edit(id, { selectedProfile: gameProfileId })
  }

  async getSupportedAuthorityMetadata() {
    return [...this.#systems.values(), this.yggdrasil].flatMap((system) => system.getSupporetedAuthorityMetadata())
  }

  async addYggdrasilService(url: string) {
    requireString(url)
    await this.servers.addYggdrasilService(url)
  }

  async removeYggdrasilService(url: string) {
    requireString(url)
    await this.servers.removeYggdrasilService(url)
  }

  async hasModrinthToken() {
    return !!(await (await this.app.registry.get(kModrinthAccount)).getModrinthAccessToken())
  }

  async loginModrinth(invalidate = false) {
    const account = await this.app.registry.get(kModrinthAccount)
    await account.loginModrinth(MODRINTH_SCOPES, invalidate, this.#login?.signal, (address) => this.#announce('modrinth-authorize-url', address))
  }

  readonly #announce: Announce = (event, ...args) => this.emit(event, ...args)

  /** The system that signs the account in; undefined for offline accounts. */
  #findSystem({ authority }: UserProfile): AccountSystem | undefined {
    return this.#systems.get(authority) ?? (/^https?:/.test(authority) ? this.yggdrasil : undefined)
  }

  /** Renews the account at its sign-in service. Does nothing for offline accounts. */
  #renew(user: UserProfile, options: RefreshUserOptions): Promise<void> {
    const ask = async (signal: AbortSignal) => {
      try {
        const renewed = await this.#findSystem(user)?.refresh(user, signal, options)
        if (renewed && !signal.aborted) await this.#keep(renewed)
      } catch (error) {
        if (signal.aborted) return
        if (error instanceof SignInEndedError) {
          this.warn(`${user.id} has to sign in again`, error)
          this.#edit(user.id, { invalidated: true })
        }
        // Without the account's token from the keyring, the game would start with an invalid one. So the account counts as expired
        // until the keyring is back.
        if (error instanceof KeyringError) this.#edit(user.id, { expiredAt: 0 })
        throw error
      }
    }
    return this.#renewals.share(user.id, (signal) => this.mutex.runExclusive([getTokenLock(user.id)], () => ask(signal)))
  }

  async #signInAgain(user: UserProfile, signal: AbortSignal) {
    const system = this.#findSystem(user)
    const signIn = await system?.signInAgain(user, signal, this.#announce)
    signal.throwIfAborted()
    // The user may have removed the account meanwhile.
    if (!signIn || !this.state.users[user.id]) return
    this.#renewals.drop(user.id)
    await this.#keep(signIn)
  }

  /** Changes the account's current record, which may be newer than the caller's. Does nothing if the account was removed meanwhile. */
  #edit(id: string, changes: Partial<UserProfile>) {
    const user = this.state.users[id]
    if (user) this.state.userProfile({ ...user, ...changes })
  }

  async #keep({ user, keep }: SignIn) {
    // Storing the tokens begins first, because pages ask for the token as soon as they see the account.
    const kept = keep?.()
    this.state.userProfile(user)
    await kept
  }

  async #start() {
    try {
      const users = await this.#file.read(this.tokens)
      // Accounts are saved only from now on: a `user.json` that could not be read must not be overwritten.
      this.state.subscribeAll(() => this.#file.saveSoon())
      this.log(`Load ${Object.keys(users).length} users`)
      this.state.userData({ users })
    } catch (cause) {
      this.error(new AnyError('UserFileError', 'The accounts cannot be read. New ones are forgotten at the end', { cause }))
    }
    for (const id of Object.keys(this.state.users)) void this.#refreshAtStart(id)
    void this.#addLauncherAccounts().catch(this.error)
  }

  async #refreshAtStart(id: string) {
    await this.refreshUser(id, { silent: true, validate: true }).catch((error) => this.warn(`Failed to refresh user ${id}`, error))
  }

  /** Adds the accounts of the game's own launcher, once the game's folder is known. */
  async #addLauncherAccounts() {
    const getPath = await this.app.registry.get(kGameDataPath)
    const path = getPath('launcher_profiles.json')
    for (const { user, accessToken } of await readLauncherAccounts(path)) {
      const isKnown = this.#file.launcherAccounts.has(user.id) || !!this.state.users[user.id]
      this.#file.launcherAccounts.add(user.id)
      if (isKnown) continue
      if (typeof accessToken === 'string') await this.tokens.put(user, accessToken).catch(this.error)
      this.state.userProfile(user)
      void this.#refreshAtStart(user.id)
    }
    await ensureLauncherProfile(path)
  }
}

const getTokenLock = (userId: string) => `token of ${userId}`
