/*
 * Lets the user interface change the name and cape of a signed-in Microsoft account and answer its
 * security questions. Each public method first looks up the game token of the given user, then
 * passes it to `MojangClient` with the other arguments. Errors of the client reach the caller
 * unchanged.
 */
import type { UserProfile } from '#shared/accounts/UserProfile'
import { InternalError } from '#shared/exceptions/AnyError'
import { OfficialUserServiceKey } from '#shared/services/keys'
import type { OfficialUserServiceMethods, SecurityAnswer } from '#shared/services/OfficialUserService'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { kUserTokenStorage, type UserTokenStorage } from '../keys.ts'
import { MojangClient } from './MojangClient.ts'

@ExposeServiceKey(OfficialUserServiceKey)
export class OfficialUserService extends AbstractService implements OfficialUserServiceMethods {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(MojangClient) private readonly client: MojangClient,
    @Inject(kUserTokenStorage) private readonly tokens: UserTokenStorage,
  ) {
    super(app)
  }

  /**
   * The profile in the answer is dropped, so the stored user keeps the old name until something
   * else refreshes it.
   */
  async setName(user: UserProfile, name: string) {
    await this.client.setName(name, await this.#getToken(user))
  }

  async getNameChangeInformation(user: UserProfile) {
    return this.client.getNameChangeInformation(await this.#getToken(user))
  }

  async checkNameAvailability(user: UserProfile, name: string) {
    return this.client.checkNameAvailability(name, await this.#getToken(user))
  }

  async hideCape(user: UserProfile) {
    await this.client.hideCape(await this.#getToken(user))
  }

  async showCape(user: UserProfile, capeId: string) {
    await this.client.showCape(capeId, await this.#getToken(user))
  }

  async verifySecurityLocation(user: UserProfile) {
    return this.client.verifySecurityLocation(await this.#getToken(user))
  }

  async getSecurityChallenges(user: UserProfile) {
    return this.client.getSecurityChallenges(await this.#getToken(user))
  }

  async submitSecurityChallenges(user: UserProfile, answers: SecurityAnswer[]) {
    await this.client.submitSecurityChallenges(answers, await this.#getToken(user))
  }

  /**
   * Only checks that there is a token, not whether it has expired; an expired one is left for the
   * account service to refuse.
   */
  async #getToken(user: UserProfile): Promise<string> {
    const token = await this.tokens.get(user)
    // Thrown before the client is called, so no request leaves the launcher for a user without a
    // token.
    if (!token) throw new InternalError('UserAuthenticationError')
    return token
  }
}
