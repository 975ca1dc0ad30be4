import type { GameProfile } from '#shared/accounts/UserProfile'
import { joinUrl } from '../../download/urls.ts'
import { isGameProfile, YggdrasilClient } from './YggdrasilClient.ts'
import { YggdrasilError } from './YggdrasilError.ts'

/** A game profile with its properties by name, such as "textures". */
export interface YggdrasilGameProfile extends GameProfile {
  properties: Record<string, string>
}

/** Speaks with the authentication server of another operator. */
export class YggdrasilThirdPartyClient extends YggdrasilClient {
  /** @param api the address that players know the server by */
  constructor(
    private readonly api: string,
    send?: typeof fetch,
  ) {
    super(joinUrl(api, 'authserver'), send)
  }

  /** @param unsigned whether the answer may go without signatures, which only the game needs */
  async lookup(id: string, unsigned = true, signal?: AbortSignal): Promise<YggdrasilGameProfile> {
    const path = `sessionserver/session/minecraft/profile/${encodeURIComponent(id)}?unsigned=${unsigned}`
    const response = await this.send(joinUrl(this.api, path), { signal })
    // How servers say that they know no such profile.
    if (response.status === 204) throw new YggdrasilError(204, `204:There is no game profile ${id}`)
    const { properties, ...profile } = await this.read(response)
    if (!isGameProfile(profile) || !Array.isArray(properties)) this.refuseAnswer(response)
    const values = properties.map((property) => [property?.name, property?.value])
    return { id: profile.id, name: profile.name, properties: Object.fromEntries(values) }
  }
}
