import type { GameProfile } from '#shared/accounts/UserProfile'
import { maskSecrets } from '../../core/logs/maskSecrets.ts'
import { joinUrl } from '../../network/download/urls.ts'
import { isGameProfile, parseRecord, YggdrasilClient } from './YggdrasilClient.ts'
import { YggdrasilError } from './YggdrasilError.ts'

/** A game profile with its properties by name, such as "textures", which contains skin and cape. */
export interface YggdrasilGameProfile extends GameProfile {
  properties: Record<string, string>
}

interface TextureRequest {
  uuid: string
  accessToken: string
  type: 'skin' | 'cape'
  /** The new skin or cape, as a picture or its URL; absent to remove the old one. */
  texture?: { image: Buffer | string; model?: 'slim' | 'steve' }
}

/** Client for an authentication server of another operator. */
export class YggdrasilThirdPartyClient extends YggdrasilClient {
  /** @param api the authentication server's URL, as users know it */
  constructor(
    private readonly api: string,
    send: typeof fetch,
  ) {
    super(joinUrl(api, 'authserver'), send)
  }

  /**
   * Loads a player's game profile.
   * @param unsigned whether it needs no signatures: only the game checks them
   */
  async lookup(id: string, unsigned = true, signal?: AbortSignal): Promise<YggdrasilGameProfile> {
    const path = `sessionserver/session/minecraft/profile/${encodeURIComponent(id)}?unsigned=${unsigned}`
    const response = await this.send(joinUrl(this.api, path), { signal })
    // Servers answer with 204 if they do not know the profile.
    if (response.status === 204) throw new YggdrasilError(204, `204:There is no game profile ${id}`)
    const { properties, ...profile } = await this.read(response)
    if (!isGameProfile(profile) || !Array.isArray(properties)) this.refuseAnswer(response)
    const values = properties.map((property) => [property?.name, property?.value])
    return { id: profile.id, name: profile.name, properties: Object.fromEntries(values) }
  }

  async setTexture({ uuid, accessToken, type, texture }: TextureRequest, signal?: AbortSignal): Promise<void> {
    const url = new URL(joinUrl(this.api, `api/user/profile/${encodeURIComponent(uuid)}/${type}`))
    const request: RequestInit = { method: 'DELETE', headers: { authorization: `Bearer ${accessToken}` }, signal }
    if (typeof texture?.image === 'string') {
      request.method = 'POST'
      url.searchParams.set('model', texture.model ?? '')
      url.searchParams.set('url', texture.image)
    } else if (texture) {
      request.method = 'PUT'
      const form = new FormData()
      form.set('model', texture.model ?? 'steve')
      form.set('file', new Blob([new Uint8Array(texture.image)], { type: 'image/png' }), 'Steve.png')
      request.body = form
    }
    const response = await this.send(url, request)
    const text = maskSecrets(await response.text())
    if (response.ok) return
    const { status } = response
    const answer = parseRecord(text)
    const refusal = { error: 'Unauthorized', errorMessage: `Unauthorized: ${text}`, ...answer }
    const failure = { error: 'SetSkinFailed', errorMessage: answer?.errorMessage ?? `Fail to set skin ${text}` }
    throw new YggdrasilError(status, `${status}:${text}`, status === 401 ? refusal : failure, answer ? undefined : this.root)
  }
}
