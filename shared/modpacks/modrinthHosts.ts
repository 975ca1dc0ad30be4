/** CurseForge's file hosts. Its files may only be fetched through CurseForge. */
export const modrinthDenyHost = ['edge.forgecdn.net', 'mediafilez.forgecdn.net']

/** The hosts from which Modrinth lets a modpack download files. */
const modrinthAllowHost = ['cdn.modrinth.com', 'github.com', 'raw.githubusercontent.com', 'gitlab.com']

/**
 * Whether a Modrinth modpack may name this address for a download.
 * @param strict false lets other hosts through as well, for modpacks that are not published on Modrinth
 */
export function isAllowInModrinthModpack(address: string, strict = true): boolean {
  const { protocol, host } = new URL(address)
  if (protocol !== 'http:' && protocol !== 'https:') return false
  if (modrinthDenyHost.includes(host)) return false
  return !strict || modrinthAllowHost.includes(host)
}
