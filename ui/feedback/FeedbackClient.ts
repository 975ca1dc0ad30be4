/*
 * Posts feedback as JSON to a path below the given base URL, and finishes once the reply has been
 * read.
 */
import { readText } from '#shared/network/readJson'

export class FeedbackClient {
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
