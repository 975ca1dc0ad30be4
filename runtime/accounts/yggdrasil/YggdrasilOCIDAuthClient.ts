import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import type { OpenIdConfiguration } from '#shared/accounts/YggdrasilApi'
import type { Announce } from '../AccountSystem.ts'
import type { OpenIdClient, OpenIdProvider, OpenIdTokens } from '../openId/OpenIdClient.ts'
import { isRefusal, SignInEndedError } from '../SignInEndedError.ts'
import { normalizeGameProfile, transformGameProfileTexture } from './gameProfiles.ts'
import { isGameProfile } from './YggdrasilClient.ts'

interface OpenIdRequest {
  server: OpenIdConfiguration
  clientId: string
  username: string
  /** The account's id at the authentication server, if the user has signed in there before. */
  homeAccountId?: string
  /** Whether to fail if the user would have to sign in again. */
  slientOnly?: boolean
}

/** Signs users in at authentication servers, by a code that they enter on the server's page. */
export class YggdrasilOCIDAuthClient {
  constructor(private readonly openId: OpenIdClient) {}

  async authenticate(request: OpenIdRequest, signal: AbortSignal, announce: Announce): Promise<OpenIdTokens> {
    const { username, homeAccountId } = request
    const provider = createProvider(request)
    const renewed = homeAccountId && (await this.openId.renew(provider, username, signal, homeAccountId))
    if (renewed) return renewed
    if (request.slientOnly) throw new SignInEndedError('YggdrasilOCIDAuthClientSlientFailed', `${username} has to sign in again.`)
    return this.openId.signInByDevice(provider, announce, signal)
  }

  keep(username: string, { issuer }: OpenIdConfiguration, tokens: OpenIdTokens): Promise<void> {
    return this.openId.keep(issuer, username, tokens)
  }

  /** Deletes the stored sign-ins of an account. Searches those of all servers, because the account's may no longer be in the list. */
  forget(username: string, homeAccountId: string): Promise<void> {
    return this.openId.tokens.forget(username, homeAccountId)
  }
}

/** The game profile that the user has chosen on the server's page, if any. */
export function readSelectedProfile(claims: OpenIdTokens['claims']): GameProfileAndTexture | undefined {
  const profile = claims?.selectedProfile as any
  if (!isGameProfile(profile)) return undefined
  const { id, name, properties } = profile as any
  const values = Array.isArray(properties) ? properties.map((property) => [property?.name, property?.value]) : []
  return transformGameProfileTexture({ id, name, properties: Object.fromEntries(values) }) ?? normalizeGameProfile(profile)
}

const createProvider = ({ server, clientId }: OpenIdRequest): OpenIdProvider => ({
  server: { ...server, device_authorization_endpoint: findDeviceEndpoint(server) },
  clientId,
  scope: 'Yggdrasil.Server.Join Yggdrasil.PlayerProfiles.Select openid offline_access',
  isRefusal: ({ status }) => isRefusal(status, true),
  codeParameter: 'user_code',
})

/** Returns the URL for signing in by a code. Some servers have it in another property, or do not tell it. */
export function findDeviceEndpoint({ device_authorization_endpoint, authorization_endpoint, token_endpoint }: OpenIdConfiguration): string {
  if (device_authorization_endpoint) return device_authorization_endpoint
  if (authorization_endpoint?.endsWith('/device_code')) return authorization_endpoint
  return token_endpoint.replace('/token', '/devicecode')
}
