/*
 * Offers one LabyMod release: its jar, an asset, two libraries, a version file for 1.20.1 and the
 * manifest that ties them together. The manifest comes last because it contains digests and
 * addresses from the earlier steps.
 */
import type { LabyModManifest } from '#shared/services/InstallService'
import { createJar } from '../jars.ts'
import { offerLibrary } from '../libraries.ts'
import type { serveMinecraft } from '../minecraft.ts'
import type { World } from '../World.ts'

const RELEASES = 'https://releases.r2.labymod.net/api/v1'

/** Serves a stand-in for LabyMod's API for releases. Returns the manifest of the current release. */
export async function serveLabyMod(world: World, { manifests: [game] }: Awaited<ReturnType<typeof serveMinecraft>>): Promise<LabyModManifest> {
  // Part of the addresses of the jar and the asset, so the manifest must state the same value.
  const commitReference = 'abc123'
  const { sha1, size } = world.offer(`${RELEASES}/download/labymod4/production/${commitReference}.jar`, await createJar({ 'standin/brand.txt': 'LabyMod' }))
  const asset = await createJar({ 'shared.txt': 'a picture' })
  // Passed as a function, because the address contains the digest of the content that is offered
  // there.
  const assetAddress = (digest: string) => `${RELEASES}/download/assets/labymod4/production/${commitReference}/shared/${digest}.jar`
  // The second value limits a library to one game version; "all" means no limit.
  const library = async (name: string, minecraftVersion: string) => ({ name, minecraftVersion, ...(await offerLibrary(world, name)) })
  const libraries = [await library('net.labymod:all:1.0', 'all'), await library('net.labymod:old:1.0', '1.8.9')]
  world.offer(`${RELEASES}/libraries/production.json`, JSON.stringify({ libraries }))
  // LabyMod's version file is complete, and does not inherit from the game's version.
  const { url } = world.offer(`${RELEASES}/versions/1.20.1.json`, JSON.stringify({ ...game, id: 'LabyMod-4-1.20.1' }))
  const manifest = {
    labyModVersion: '4.2.10',
    commitReference,
    sha1,
    size,
    minecraftVersions: [{ tag: '1.20.1', customManifestUrl: url }],
    assets: { shared: world.offer(assetAddress, asset).sha1 },
  }
  world.offer(`${RELEASES}/manifest/production/latest.json`, JSON.stringify(manifest))
  return manifest
}
