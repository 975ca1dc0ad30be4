/** CurseForge's file hosts. Modrinth's modpacks must not download from them. */
export const modrinthDenyHost = ['edge.forgecdn.net', 'mediafilez.forgecdn.net']

/** Hosts from which Modrinth allows modpacks to download files. */
const modrinthAllowHost = ['cdn.modrinth.com', 'github.com', 'raw.githubusercontent.com', 'gitlab.com']

/**
 * Whether a Modrinth modpack may download from this URL.
 * @param strict false also allows hosts other than Modrinth's own list, for modpacks that are not published on Modrinth
 */
export function isAllowInModrinthModpack(address: string, strict = true): boolean {
  const { protocol, host } = new URL(address)
  if (protocol !== 'http:' && protocol !== 'https:') return false
  if (modrinthDenyHost.includes(host)) return false
  return !strict || modrinthAllowHost.includes(host)
}
