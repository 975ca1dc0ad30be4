import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
// @ts-expect-error The package has no types.
import Provider from 'oidc-provider'
import { json } from './answer.ts'
import type { World } from './World.ts'

/** Serves an authentication server for tests, with a real OpenID provider. `enterCode` simulates a user who enters the device code. */
export async function serveOpenId(world: World, clientId: string, player: { id: string; name: string }) {
  const issuer = 'https://openid.example'
  const scopes = ['openid', 'offline_access', 'Yggdrasil.Server.Join', 'Yggdrasil.PlayerProfiles.Select']
  const selectedProfile = { ...player, properties: [{ name: 'uploadableTextures', value: 'skin' }] }
  /** Number of seconds by which the simulated user's clock is ahead of the server's. */
  const clock = { ahead: 0 }
  const provider = new Provider(issuer, {
    clients: [
      {
        client_id: clientId,
        application_type: 'native',
        token_endpoint_auth_method: 'none',
        grant_types: ['urn:ietf:params:oauth:grant-type:device_code', 'refresh_token'],
        response_types: [],
        redirect_uris: [],
      },
    ],
    features: { deviceFlow: { enabled: true }, devInteractions: { enabled: false } },
    scopes,
    claims: { 'Yggdrasil.PlayerProfiles.Select': ['selectedProfile'] },
    conformIdTokenClaims: false,
    findAccount: (_context: unknown, accountId: string) => ({ accountId, claims: () => ({ sub: accountId, selectedProfile }) }),
    ttl: { AccessToken: 3600, DeviceCode: 600, Grant: 86_400, IdToken: 3600, RefreshToken: 86_400 },
    // Each refresh token can be used only once.
    rotateRefreshToken: true,
  })
  provider.proxy = true
  const server = createServer(provider.callback())
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo

  world.on('openid.example', async ({ method, url, headers, body }) => {
    if (url.pathname === '/api/yggdrasil') {
      return json({ meta: { serverName: 'OpenID', 'feature.openid_configuration_url': `${issuer}/.well-known/openid-configuration` } })
    }
    const answer = await fetch(`http://127.0.0.1:${port}${url.pathname}${url.search}`, {
      method,
      headers: { 'content-type': headers['content-type'] ?? '', 'x-forwarded-proto': 'https', 'x-forwarded-host': url.host },
      body: body.length ? new Uint8Array(body) : undefined,
    })
    const text = await answer.text()
    const changes: Record<string, object | undefined> = {
      // A short polling interval, in seconds, as tests should be fast. Many real servers omit the optional fields.
      '/device/auth': { interval: 0.2, verification_uri_complete: undefined },
      '/.well-known/openid-configuration': { userinfo_endpoint: undefined },
    }
    const change = changes[url.pathname]
    const content = change ? JSON.stringify({ ...JSON.parse(text), ...change }) : text.replace(/(?<="id_token":"[^.]+\.)[^.]+/, makeOlder)
    return { status: answer.status, headers: { 'content-type': answer.headers.get('content-type') ?? '' }, body: content }
  })

  /**
   * Makes the times in an ID token older, as they look to a user whose clock is ahead. Its signature becomes invalid, but clients
   * need not check it over TLS.
   */
  const makeOlder = (claims: string) => {
    const { iat, exp, ...others } = JSON.parse(Buffer.from(claims, 'base64url').toString())
    return Buffer.from(JSON.stringify({ ...others, iat: iat - clock.ahead, exp: exp - clock.ahead })).toString('base64url')
  }

  return {
    clock,
    authority: `${issuer}/api/yggdrasil`,
    close: () => server.close(),
    async enterCode(userCode: string) {
      const { DeviceCode, Grant } = provider
      const code = await DeviceCode.findByUserCode(userCode.replaceAll('-', ''))
      const grant = new Grant({ accountId: 'account', clientId })
      grant.addOIDCScope(scopes.join(' '))
      Object.assign(code, { accountId: 'account', grantId: await grant.save(), scope: scopes.join(' '), authTime: Math.floor(Date.now() / 1000) })
      await code.save()
    },
  }
}
