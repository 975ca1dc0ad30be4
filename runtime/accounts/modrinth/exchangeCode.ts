/*
 * Trades the code from the browser sign-in for a Modrinth token in a single POST. A failed answer
 * becomes an error that carries its body, URL and status.
 */
import { InternalError } from '#shared/exceptions/AnyError'
import { readJson } from '#shared/network/readJson'
import { MODRINTH_API, MODRINTH_CLIENT_ID, MODRINTH_CLIENT_SECRET } from '../../network/services.ts'

export interface ModrinthToken {
  access_token: string
  /** Lifetime of the Modrinth token, in seconds from `received_at`. */
  expires_in: number
  token_type: string
  /**
   * Local time in ms since 1970, whereas `expires_in` counts seconds: 3600 means expiry at
   * `received_at` + 3,600,000.
   */
  received_at: number
}

export async function exchangeCode(send: typeof fetch, code: string, redirectUri: string): Promise<ModrinthToken> {
  const url = `${MODRINTH_API}/_internal/oauth/token`
  const response = await send(url, {
    method: 'POST',
    headers: { authorization: MODRINTH_CLIENT_SECRET },
    body: new URLSearchParams({
      grant_type: 'authorization_code',
      code,
      client_id: MODRINTH_CLIENT_ID,
      redirect_uri: redirectUri,
    }),
  })
  if (!response.ok) {
    const { status, statusText } = response
    throw new InternalError('ModrinthAuthError', `Failed to get auth code: ${statusText}: ${await response.text()}`, {}, { url, statusCode: status })
  }
  // The time is added last, so it replaces a field of that name in the answer.
  return { ...(await readJson<Omit<ModrinthToken, 'received_at'>>(response, url)), received_at: Date.now() }
}
