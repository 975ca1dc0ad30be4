/*
 * Kills the launcher in the middle of an installation and checks that the next start can complete
 * it. One journey does this with the assets of a game version, the other with the files of a
 * modpack. In both, a disturbed world slows the downloads, the number of requests tells when to
 * kill, and a second launcher on the same home carries on.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { journey } from '../driver/journey.ts'
import { World } from '../world/World.ts'

const ASSETS = 600

/** Serves a version with more files than the launcher downloads at once, so that its installation takes a while. */
function offerLargeVersion(world: World) {
  const objects = Array.from({ length: ASSETS }, (_, index) => {
    // The address depends on the hash of the content, so it is passed as a function: a hash that
    // starts with `ab12` is served under `/ab/ab12...`. Each asset has a text of its own, so no
    // two share a hash.
    const { sha1, size } = world.offer((hash) => `https://resources.download.minecraft.net/${hash.slice(0, 2)}/${hash}`, `asset ${index}`)
    return [`sound/${index}.ogg`, { hash: sha1, size }] as const
  })
  // Built from the inside out, because the index lists the hashes of the assets, and the manifest
  // in turn needs the hash and size of the index.
  const index = world.offer('https://meta.example/index', JSON.stringify({ objects: Object.fromEntries(objects) }))
  const client = world.offer('https://meta.example/client.jar', 'the game')
  const manifest = { id: 'large', mainClass: 'Main', assets: 'large', assetIndex: { id: 'large', ...index }, downloads: { client } }
  return world.offer('https://meta.example/large', JSON.stringify(manifest)).url
}

journey('an install that was killed goes on where it stopped', async ({ home, start }) => {
  const world = await World.start()
  try {
    const url = offerLargeVersion(world)
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const first = await start({ world })
    world.disturb(/resources/, { delay: 50 })
    // Not awaited yet, because the launcher is killed before the call can end. `catch` takes the
    // rejection that follows, which would otherwise count as unhandled.
    const install = first.call('InstallService', 'installGame', { id: 'large', url }).catch(() => {})
    await vi.waitFor(() => expect(world.requests.length).toBeGreaterThan(ASSETS / 2), { timeout: 60_000 })
    await first.kill()
    await install

    const second = await start({ world })
    const { local } = await second.call('VersionService', 'getLocalVersions')
    expect(local).toMatchObject([{ id: 'large' }])
    const version = await second.call('VersionService', 'resolveLocalVersion', 'large')
    const { assets: issues } = await second.call('DiagnoseService', 'diagnoseAssets', version, true)
    // Some assets must be missing, but not all of them. Otherwise the kill came too late or too
    // early, and the rest would prove nothing.
    expect(issues.length).toBeGreaterThan(0)
    expect(issues.length).toBeLessThan(ASSETS)
    // Emptied, so that the list holds only what is requested from here on.
    world.requests.length = 0
    await second.call('InstallService', 'installDependencies', 'large')
    expect(await second.call('DiagnoseService', 'diagnoseAssets', version, true)).toEqual({ assets: [] })
    const missing = issues.map(({ asset }: any) => asset.hash)
    const fetched = world.requests.map((request) => request.url.pathname.split('/').at(-1))
    // The last part of each address is the hash. `arrayContaining` asks that everything fetched
    // was missing, so a file that was already on the disk must not be requested again.
    expect(missing).toEqual(expect.arrayContaining(fetched))
  } finally {
    await world.close()
  }
})

journey('a modpack that was cut off is finished with the big button, and what the player had changed is kept', async ({ home, start }) => {
  const world = await World.start()
  try {
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const first = await start({ world })
    const path = await first.call('InstanceService', 'createInstance', { name: 'Pack', runtime: { minecraft: '1.20.1' } })
    await mkdir(join(path, 'config'))
    // The pack brings a `config/0` of its own, so this file is in its way and has to end up in the
    // backup.
    await writeFile(join(path, 'config/0'), 'mine')
    const files = Array.from({ length: 100 }, (_, index) => {
      const { url, sha1, size } = world.offer((hash) => `https://cdn.example/${hash}`, `file ${index}`)
      return { path: `config/${index}`, hashes: { sha1 }, downloads: [url], size }
    })
    // The server delays one file, so that the installation cannot finish before the launcher is killed.
    world.disturb(new RegExp(`/${files[99]!.hashes.sha1}`), { delay: 600_000 }).disturb(/cdn/, { delay: 50 })
    const upstream = { type: 'peer', id: 'friend' }
    const install = first.call('InstanceInstallService', 'installInstanceFiles', { kind: 'new-game', path, files, upstream }).catch(() => {})
    await first.click('Pack')
    await first.click('Minecraft')
    await vi.waitFor(() => expect(world.requests.filter(({ url }) => url.host === 'cdn.example').length).toBeGreaterThan(50), { timeout: 60_000 })
    await first.kill()
    await install
    // More than 50 files were requested, yet none shows up here: the game's folder stays as it was
    // while the download is incomplete.
    expect(await readdir(join(path, 'config'))).toEqual(['0'])

    world.calm()
    const second = await start({ world })
    await second.click('Pack')
    await second.see('Incomplete instance installation')
    await second.click('Install')
    // The lock file serves as the sign that the installation is done, so the contents are read
    // only after it appears.
    await vi.waitFor(async () => expect(await readdir(path)).toContain('instance-lock.json'), { timeout: 60_000 })
    const contents = await Promise.all(files.map(({ path: name }) => readFile(join(path, name), 'utf8')))
    expect(contents).toEqual(files.map((_, index) => `file ${index}`))
    const [backup] = await readdir(join(path, '.backups'))
    expect(await readFile(join(path, '.backups', backup!, 'config/0'), 'utf8')).toBe('mine')
    // Looks beside the game's folder, not inside it, where `.backups` may stay. No entry with a
    // leading dot may be left there.
    await expect.poll(() => readdir(join(path, '..'))).not.toContainEqual(expect.stringMatching(/^\./))
  } finally {
    await world.close()
  }
})
