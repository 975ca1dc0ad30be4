import { readText } from '#shared/network/readJson'

/** Tells the makers of the launcher what its users think. */
export class FeedbackClient {
  /** @param baseUrl where they have their service for it */
  constructor(private readonly baseUrl: string) {}

  async sendFeeedBack(body: { from: string; message: string }): Promise<void> {
    const response = await fetch(`${this.baseUrl}/email/send`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
    await readText(response, this.baseUrl)
  }
}
