import { FEEDBACK_API } from '#shared/network/services'

interface FeedbackOptions {
  baseUrl?: string
  headers?: Record<string, string>
  fetch?: typeof fetch
}

/** Tells the makers of the launcher what its users think. */
export class FeedbackClient {
  readonly baseUrl: string
  readonly headers: Record<string, string>
  private readonly fetch: typeof fetch

  constructor({ baseUrl = FEEDBACK_API, headers = {}, fetch: send }: FeedbackOptions = {}) {
    this.baseUrl = baseUrl
    this.headers = headers
    this.fetch = send ?? ((address, options) => fetch(address, options))
  }

  async sendFeeedBack(body: { from: string; message: string }, signal?: AbortSignal): Promise<'OK'> {
    if (!this.baseUrl) throw new Error('This build has no address to send feedback to.')
    const response = await this.fetch(`${this.baseUrl}/email/send`, {
      method: 'POST',
      headers: { ...this.headers, 'content-type': 'application/json' },
      body: JSON.stringify(body),
      signal,
    })
    if (!response.ok) throw new Error(`The feedback was not taken: ${response.status} ${response.statusText}`)
    return 'OK'
  }
}
