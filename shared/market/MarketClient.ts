import { InternalError } from '../exceptions/AnyError.ts'
import { tryParseJson } from '../util/tryParseJson.ts'
import { type Blank, fillAnswer, isAnswer } from './fillAnswer.ts'

/** Base URL of requests that the launcher forwards to the markets, with the API keys and tokens that the markets need. */
export const MARKET_RELAY = 'http://launcher'

export interface MarketClientOptions {
  baseUrl?: string
  headers?: Record<string, string>
  fetch?: typeof fetch
}

export interface ClientRequest {
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE'
  query?: [name: string, value: string][]
  headers?: Record<string, string>
  body?: BodyInit
  signal?: AbortSignal
  /** Whether every HTTP status from 200 to 299 is a success. Otherwise, only 200 is. */
  acceptsAnySuccess?: boolean
}

/** Maximum length of an answer in the error message, in characters. Some answers are whole HTML pages. */
const LONG = 200

/** A market refused a request, or something else answered in its place, such as a network's sign-in page. */
export abstract class MarketApiError extends InternalError {
  constructor(
    market: string,
    readonly url: string,
    readonly status: number,
    readonly body: string,
  ) {
    super('MarketApiError', `Fail to fetch ${market} api ${url}. Status=${status}. ${body.slice(0, LONG)}`)
  }
}

/** Also recognises an error from another process, which has lost its class. */
export function isMarketApiError(error: unknown): error is Pick<MarketApiError, 'name' | 'status' | 'url' | 'body'> {
  return /^(Moderinth|Curseforge)ApiError$/.test((error as Error | undefined)?.name ?? '')
}

export abstract class MarketClient {
  protected readonly baseUrl: string
  private readonly headers: Record<string, string>
  private readonly fetch: typeof fetch

  constructor(
    { baseUrl, headers = {}, fetch: send }: MarketClientOptions,
    defaultBaseUrl: string,
    private readonly ErrorClass: new (url: string, status: number, body: string) => MarketApiError,
  ) {
    this.baseUrl = baseUrl || defaultBaseUrl
    this.headers = headers
    // The browser's `fetch` throws an error if it is called as a method of another object.
    this.fetch = send ?? ((address, options) => fetch(address, options))
  }

  /** Sends a request. Throws the market's own error if the status is no success. */
  protected async send(path: string, request: ClientRequest = {}): Promise<Response> {
    const { method = 'GET', query = [], headers, body, signal, acceptsAnySuccess = false } = request
    const url = this.baseUrl + path + (query.length ? `?${new URLSearchParams(query)}` : '')
    const response = await this.fetch(url, { method, headers: { ...this.headers, ...headers }, body, signal })
    if (acceptsAnySuccess ? response.ok : response.status === 200) return response
    throw new this.ErrorClass(url, response.status, await response.text())
  }

  /**
   * Sends a request and parses its JSON answer.
   * @param blank default values for fields that the market omits
   */
  protected async read<Answer>(path: string, blank: Blank<Answer>, request?: ClientRequest): Promise<Answer> {
    const response = await this.send(path, request)
    const text = await response.text()
    const answer = tryParseJson(text)
    // The answer is checked, as networks with a sign-in page answer every request with that page.
    if (!isAnswer(answer, blank)) throw new this.ErrorClass(this.baseUrl + path, response.status, text)
    return fillAnswer(answer, blank)
  }
}

export const jsonBody = (value: unknown): Pick<ClientRequest, 'headers' | 'body'> => ({
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(value),
})
