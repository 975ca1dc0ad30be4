import type { GameProfile } from '#shared/accounts/UserProfile'
import { maskSecrets } from '../../core/logs/maskSecrets.ts'
import { joinUrl } from '../../network/download/urls.ts'
import { YggdrasilError } from './YggdrasilError.ts'

interface YggdrasilLogin {
  username: string
  password: string
  /** Identifies this installation of the launcher. Access tokens are only valid together with it. */
  clientToken: string
  requestUser?: boolean
}

interface YggdrasilRefresh {
  accessToken: string
  clientToken: string
  requestUser?: boolean
  /** The game profile to which the new access token is tied, if the old one was not tied to any. */
  selectedProfile?: GameProfile
}

export interface YggdrasilAuthentication {
  accessToken: string
  availableProfiles: GameProfile[]
  /** The game profile to which the access token is tied. */
  selectedProfile?: GameProfile
  /** The account's id at the authentication server. */
  userId?: string
}

/** Client for the sign-in protocol of the game's first account service, which servers of other operators still use. */
export class YggdrasilClient {
  /** @param root URL under which the authentication server has its sign-in operations */
  constructor(
    protected readonly root: string,
    protected readonly send: typeof fetch,
  ) {}

  login({ username, password, clientToken, requestUser = false }: YggdrasilLogin, signal?: AbortSignal) {
    const agent = { name: 'Minecraft', version: 1 }
    return this.#authenticate('authenticate', { agent, requestUser, username, password, clientToken }, signal)
  }

  /** Returns a new access token for an old one, which becomes invalid. */
  refresh({ accessToken, clientToken, requestUser = false, selectedProfile }: YggdrasilRefresh, signal?: AbortSignal) {
    return this.#authenticate('refresh', { accessToken, clientToken, requestUser, selectedProfile }, signal)
  }

  async validate(accessToken: string, clientToken: string, signal?: AbortSignal): Promise<boolean> {
    const response = await this.#post('validate', { accessToken, clientToken }, signal)
    await response.body?.cancel()
    return response.ok
  }

  /** Returns the JSON in the answer. Throws the server's error if it refuses the request. */
  protected async read(response: Response): Promise<any> {
    const text = await response.text()
    const answer = parseRecord(text)
    if (!response.ok) {
      // Some authentication servers repeat the refused request in their answer, with all its secrets.
      throw new YggdrasilError(response.status, `${response.status}:${maskSecrets(text)}`, answer, answer ? undefined : this.root)
    }
    return answer ?? this.refuseAnswer(response)
  }

  async #authenticate(operation: string, body: object, signal?: AbortSignal): Promise<YggdrasilAuthentication> {
    const response = await this.#post(operation, body, signal)
    const { accessToken, availableProfiles, selectedProfile, user } = await this.read(response)
    if (typeof accessToken !== 'string') this.refuseAnswer(response)
    return {
      accessToken,
      availableProfiles: Array.isArray(availableProfiles) ? availableProfiles.filter(isGameProfile) : [],
      selectedProfile: isGameProfile(selectedProfile) ? selectedProfile : undefined,
      userId: user?.id,
    }
  }

  #post(operation: string, body: object, signal?: AbortSignal): Promise<Response> {
    const headers = { 'content-type': 'application/json; charset=utf-8' }
    return this.send(joinUrl(this.root, operation), { method: 'POST', headers, body: JSON.stringify(body), signal })
  }

  protected refuseAnswer({ status }: Response): never {
    const { host } = new URL(this.root)
    throw new YggdrasilError(status, `${host} does not answer as an authentication server does. Please check its address.`, undefined, this.root)
  }
}

export const isGameProfile = (value: any): value is GameProfile => typeof value?.id === 'string' && typeof value.name === 'string'

export function parseRecord(text: string): any {
  try {
    const value = JSON.parse(text)
    return typeof value === 'object' && value ? value : undefined
  } catch {
    return undefined
  }
}
