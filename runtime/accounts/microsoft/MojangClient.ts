/*
 * Sends a Microsoft account's requests about its game profile, name, skin, cape and security
 * questions, and turns the answers into objects or errors. Requests pass through `#send`, which
 * builds the headers and body. `#ask` adds the check of the status and throws a `MojangError` for
 * a failed one, and `#read` adds the parsing of a successful answer. Callers hand in the game
 * token with every call, so the client keeps no state about an account.
 */
import type { GameProfile, MicrosoftCape, MicrosoftSkin } from '#shared/accounts/UserProfile'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import type { NameChangeInformation, SecurityAnswer, SecurityChallenge } from '#shared/services/OfficialUserService'
import { maskSecrets } from '../../core/logs/maskSecrets.ts'
import { isRefusal } from '../SignInEndedError.ts'
import { isGameProfile, parseRecord } from '../yggdrasil/YggdrasilClient.ts'
import { EARLIER_GAME_ACCOUNTS, GAME_ACCOUNTS } from '../../network/services.ts'

/** A game profile, as the game's account services describe it. */
export interface MojangProfile extends GameProfile {
  skins: MicrosoftSkin[]
  capes: MicrosoftCape[]
}

/**
 * What a failed request tells. The fields are optional, as they come unchecked from the JSON of
 * the answer; `#ask` fills in `errorMessage` and `url` itself if there is no JSON object.
 */
interface Refusal {
  path?: string
  errorType?: string
  error?: string
  details?: unknown
  errorMessage?: string
  developerMessage?: string
  /** URL of the game's account service, if something else has answered in its place. */
  url?: string
}

export class MojangError extends AnyError {
  /** Whether the account service refuses the user. Otherwise, it is failing, or something else has answered. */
  declare readonly isRefusal: boolean
  /**
   * These fields are only declared, so that no initializer can set them to undefined after
   * `super()` has copied the refusal's properties to the error.
   */
  declare readonly error?: string
  declare readonly developerMessage?: string

  constructor(name: string, message: string, refusal: Refusal & { statusCode: number; isRefusal: boolean }) {
    super(name, message, undefined, refusal)
  }
}

interface RequestOptions {
  /**
   * A `FormData` is sent as it is, any other object as JSON.
   */
  body?: object
  signal?: AbortSignal
  service?: string
  /** Whether a JSON object is the account service's answer. A network's own sign-in page may send one, too. */
  isAnswer?(record: unknown): boolean
  /** Returns the name and message of the error if the account service refuses this request. */
  describe?(refusal: Refusal, status: number): [name: string, message: string]
}

/**
 * The default also applies when there are no options at all. Requests and errors both use this
 * function, so an error names the service that was really asked.
 */
const getService = ({ service = GAME_ACCOUNTS }: RequestOptions = {}) => service

/**
 * Messages of `setName` by status. A status that is not listed, such as 404, becomes "Unknown
 * error".
 */
const NAME_REFUSALS: Record<number, string> = {
  400: 'Name is unavailable (Either taken or has not become available)',
  401: 'Unauthorized (Bearer token expired or is not correct)',
  403: 'Name is unavailable (Either taken or has not become available)',
  429: 'Too many requests sent',
  500: 'Timed out (API lagged out and could not respond)',
}

/** Client of the game's own account services, for Microsoft accounts. */
export class MojangClient {
  constructor(private readonly send: typeof fetch) {}

  getProfile(token: string, signal?: AbortSignal): Promise<MojangProfile> {
    // Without this check, a network's own JSON such as `{ login: 'here' }` would pass for a
    // profile.
    return this.#read('GET', 'minecraft/profile', token, { signal, isAnswer: isGameProfile })
  }

  /** Returns the account's licences, including that of the game. */
  checkGameOwnership(token: string, signal?: AbortSignal): Promise<{ items: { name: string }[] }> {
    return this.#read('GET', 'entitlements/mcstore', token, { signal })
  }

  setName(name: string, token: string, signal?: AbortSignal): Promise<MojangProfile> {
    // The message depends on the status alone, but `#ask` still copies the fields of the answer to
    // the error.
    const describe = (_refusal: Refusal, status: number): [string, string] => ['SetNameError', NAME_REFUSALS[status] ?? 'Unknown error']
    // Encoding keeps the name in one segment of the path: "Al/ex" is sent as "Al%2Fex".
    return this.#read('PUT', `minecraft/profile/name/${encodeURIComponent(name)}`, token, { signal, describe })
  }

  getNameChangeInformation(token: string): Promise<NameChangeInformation> {
    return this.#read('GET', 'minecraft/profile/namechange', token)
  }

  /**
   * Whether a player can take this name.
   * @returns for example "AVAILABLE" or "DUPLICATE"
   */
  async checkNameAvailability(name: string, token: string, signal?: AbortSignal): Promise<string> {
    const path = `minecraft/profile/name/${encodeURIComponent(name)}/available`
    return (await this.#read<{ status: string }>('GET', path, token, { signal })).status
  }

  /** @param skin a picture or its URL */
  setSkin(fileName: string, skin: string | Buffer, variant: 'slim' | 'classic', token: string, signal?: AbortSignal): Promise<MojangProfile> {
    // The service fetches a skin given by URL itself, so that needs only JSON; a picture is
    // uploaded as a form.
    const body = typeof skin === 'string' ? { url: skin, variant } : getSkinFormData(skin, fileName, variant)
    // The default keeps "undefined" out of the message if the JSON of the refusal has no
    // `errorMessage`.
    const describe = ({ errorMessage = '' }: Refusal, status: number): [string, string] => [
      status === 401 ? 'UnauthorizedError' : 'SetSkinError',
      `Fail to set skin ${errorMessage}`,
    ]
    return this.#read('POST', 'minecraft/profile/skins', token, { body, signal, describe })
  }

  async resetSkin(token: string, signal?: AbortSignal): Promise<void> {
    // Uses `#ask` because the body does not matter here: even an empty one counts as success.
    await this.#ask('DELETE', 'minecraft/profile/skins/active', token, { signal })
  }

  async hideCape(token: string, signal?: AbortSignal): Promise<void> {
    await this.#ask('DELETE', 'minecraft/profile/capes/active', token, { signal })
  }

  showCape(capeId: string, token: string, signal?: AbortSignal): Promise<MojangProfile> {
    return this.#read('PUT', 'minecraft/profile/capes/active', token, { body: { capeId }, signal })
  }

  /** Whether the game's older account service knows this machine, and so asks no security questions. */
  async verifySecurityLocation(token: string, signal?: AbortSignal): Promise<boolean> {
    // Goes around `#ask`, since the status itself is the result: a 401 or 500 gives false here
    // instead of an error.
    const response = await this.#send('GET', 'user/security/location', token, { signal, service: EARLIER_GAME_ACCOUNTS })
    // The body is not read, so it is cancelled to free the connection. A 204 has no body, hence
    // the `?.`.
    await response.body?.cancel()
    return response.status === 204
  }

  getSecurityChallenges(token: string): Promise<SecurityChallenge[]> {
    return this.#read('GET', 'user/security/challenges', token, { service: EARLIER_GAME_ACCOUNTS })
  }

  async submitSecurityChallenges(answers: SecurityAnswer[], token: string): Promise<void> {
    await this.#ask('POST', 'user/security/location', token, { body: answers, service: EARLIER_GAME_ACCOUNTS })
  }

  async #read<Answer>(method: string, path: string, token: string, options?: RequestOptions): Promise<Answer> {
    const text = await this.#ask(method, path, token, options)
    // Some networks answer with a page of their own.
    const answer = parseRecord(text)
    // Without an `isAnswer` check the comparison is `undefined !== false`, so any parsed record is
    // accepted.
    if (answer && options?.isAnswer?.(answer) !== false) return answer
    const about = { url: getService(options), statusCode: 200 }
    throw new InternalError('MojangError', `The game's account service does not answer as it should: ${maskSecrets(text)}`, undefined, about)
  }

  async #ask(method: string, path: string, token: string, options: RequestOptions = {}): Promise<string> {
    const response = await this.#send(method, path, token, options)
    const text = await response.text()
    if (response.ok) return text
    const { status } = response
    const record = parseRecord(text)
    const refusal: Refusal = record ?? { errorMessage: `${status}: ${maskSecrets(text)}`, url: getService(options) }
    // The request's own description wins. Otherwise, a 404 with only `{ error: 'NOT_FOUND' }`
    // gives "ProfileNotFoundError" with the message "404".
    const [name, message] = options.describe?.(refusal, status) ?? [getName(refusal, status), refusal.errorMessage ?? `${status}`]
    // The status and `isRefusal` come after the spread, so fields of the same name in the answer
    // cannot replace them. An empty body counts as the service's own answer, a web page does not.
    throw new MojangError(name, message, { ...refusal, statusCode: status, isRefusal: isRefusal(status, !!record || !text) })
  }

  #send(method: string, path: string, token: string, options: RequestOptions): Promise<Response> {
    const { body, signal } = options
    const isForm = body instanceof FormData
    // A form gets no content type here, because `fetch` must add the one that holds the form's
    // boundary.
    const headers = { authorization: `Bearer ${token}`, ...(body && !isForm && { 'content-type': 'application/json' }) }
    return this.send(`${getService(options)}/${path}`, { method, headers, body: isForm ? body : JSON.stringify(body), signal })
  }
}

/**
 * The error code is checked before the status, so NOT_FOUND means a missing profile whatever the
 * status is.
 */
const getName = ({ error }: Refusal, status: number) => (error === 'NOT_FOUND' ? 'ProfileNotFoundError' : status === 401 ? 'UnauthorizedError' : 'MojangError')

function getSkinFormData(skin: Buffer, fileName: string, variant: string): FormData {
  const form = new FormData()
  form.set('variant', variant)
  form.set('file', new Blob([new Uint8Array(skin)], { type: 'image/png' }), fileName)
  return form
}
