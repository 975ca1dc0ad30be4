import { BlockList, isIP } from 'node:net'
import type { GameProfileTextures, YggdrasilTexture } from '#shared/accounts/UserProfile'
import type { PeerUserInfo } from '#shared/state/PeerState'
import { tryParseUrl } from '#shared/util/tryParseUrl'

const localNetworks = new BlockList()
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  localNetworks.addSubnet(network, prefix)
}

/** Whether a picture's URL leads to the internet. Any other would make a friend's launcher send requests into its own network. */
function isOfInternet(address: string): boolean {
  const url = tryParseUrl(address)
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) return false
  const host = url.hostname
  // Host names on the internet contain a dot. IPv6 addresses do not, and no skin has one as its host.
  if (isIP(host) === 4) return !localNetworks.check(host)
  return host.includes('.') && !/\.(local|internal|lan|home\.arpa|localhost)\.?$/.test(host)
}

/** Copies only what friends see of a player. */
export function toPeerUserInfo({ id, name, avatar, textures }: PeerUserInfo): PeerUserInfo {
  return { id, name, avatar: isOfInternet(avatar) ? avatar : '', textures: cleanTextures(textures) }
}

function cleanTextures({ SKIN, CAPE, ELYTRA }: Partial<GameProfileTextures> = {}): GameProfileTextures {
  const cape = cleanTexture(CAPE)
  const elytra = cleanTexture(ELYTRA)
  return { SKIN: cleanTexture(SKIN) ?? { url: '' }, ...(cape && { CAPE: cape }), ...(elytra && { ELYTRA: elytra }) }
}

function cleanTexture(texture?: YggdrasilTexture): YggdrasilTexture | undefined {
  if (!texture || !isOfInternet(texture.url)) return undefined
  const model = texture.metadata?.model
  return { url: texture.url, ...(model && { metadata: { model } }) }
}
