import { InternalError } from '../exceptions/AnyError.ts'
import { type Blank, fillAnswer, isAnswer } from './fillAnswer.ts'

/** Where the launcher answers for the markets. It knows their addresses and adds the keys and tokens they want. */
export const MARKET_RELAY = 'http://launcher'

export interface MarketClientOptions {
  /** The address that all paths are added to. */
  baseUrl?: string
  headers?: Record<string, string>
  fetch?: typeof fetch
}

export interface ClientRequest {
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE'
  /** The members of the query in order. */
  query?: [name: string, value: string][]
  headers?: Record<string, string>
  body?: BodyInit
  signal?: AbortSignal
  /** Whether every status from 200 to 299 is a success, and not 200 alone. */
  acceptsAnySuccess?: boolean
}

/** Some answer with a whole page, which would fill a log. In characters. */
const LONG = 200

/** A market has refused a request, or something else has answered in its place. */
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

/** Recognises the error also when it comes from another process, where it is no longer an instance of its class. */
export function isMarketApiError(error: unknown): error is Pick<MarketApiError, 'name' | 'status' | 'url' | 'body'> {
  return /^(Moderinth|Curseforge)ApiError$/.test((error as Error | undefined)?.name ?? '')
}

/** What the clients of all markets have in common. */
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
    // The browser's own refuses to be called as a method of something else.
    this.fetch = send ?? ((address, options) => fetch(address, options))
  }

  /** Fails with the market's own error when the answer is no success. */
  protected async send(path: string, request: ClientRequest = {}): Promise<Response> {
    const { method = 'GET', query = [], headers, body, signal, acceptsAnySuccess = false } = request
    const url = this.baseUrl + path + (query.length ? `?${new URLSearchParams(query)}` : '')
    const response = await this.fetch(url, { method, headers: { ...this.headers, ...headers }, body, signal })
    if (acceptsAnySuccess ? response.ok : response.status === 200) return response
    throw new this.ErrorClass(url, response.status, await response.text())
  }

  /** @param blank what the answer is without what the market leaves out */
  protected async read<Answer>(path: string, blank: Blank<Answer>, request?: ClientRequest): Promise<Answer> {
    const response = await this.send(path, request)
    const text = await response.text()
    const answer = parse(text)
    // Networks that want a sign-in answer for everybody, with a page of their own.
    if (!isAnswer(answer, blank)) throw new this.ErrorClass(this.baseUrl + path, response.status, text)
    return fillAnswer(answer, blank)
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The parts of a request that carry a value as JSON. */
export const jsonBody = (value: unknown): Pick<ClientRequest, 'headers' | 'body'> => ({
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(value),
})
