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

/** A market has refused a request. */
export abstract class MarketApiError extends Error {
  constructor(market: string, readonly url: string, readonly status: number, readonly body: string) {
    super(`Fail to fetch ${market} api ${url}. Status=${status}. ${body}`)
  }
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

  protected async read<Answer>(path: string, request?: ClientRequest): Promise<Answer> {
    return (await this.send(path, request)).json() as Promise<Answer>
  }
}

/** The parts of a request that carry a value as JSON. */
export const jsonBody = (value: unknown): Pick<ClientRequest, 'headers' | 'body'> => ({
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(value),
})
