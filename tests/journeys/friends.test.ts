import { execFileSync } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { expect, vi } from 'vitest'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { World } from '../world/World.ts'

const PEERS = 'PeerServiceKey'

const getConnection = async (launcher: Launcher) => (await launcher.call(PEERS, 'getPeerState')).connections.at(-1)

/** Connects two launchers as their players do, who send each other two texts. */
async function connect(first: Launcher, second: Launcher, pause = 0) {
  for (const [launcher, name] of [[first, 'Alice'], [second, 'Bob']] as const) {
    await launcher.call(PEERS, 'setUserInfo', { id: name, name, avatar: '', textures: { SKIN: { url: '' } } })
  }
  await first.call(PEERS, 'initiate')
  await vi.waitFor(async () => expect(await getConnection(first)).toMatchObject({ iceGatheringState: 'complete' }), 30_000)
  const { localDescriptionSDP } = await getConnection(first)
  await second.call(PEERS, 'setRemoteDescription', { type: 'answer', description: localDescriptionSDP })
  await vi.waitFor(async () => expect(await getConnection(second)).toMatchObject({ iceGatheringState: 'complete' }), 30_000)
  const answer = (await getConnection(second)).localDescriptionSDP
  await setTimeout(pause)
  await first.call(PEERS, 'setRemoteDescription', { type: 'answer', description: answer })
  await vi.waitFor(async () => expect(await getConnection(second)).toMatchObject({ userInfo: { name: 'Alice' } }), 30_000)
}

/** The process with the connections of a launcher. */
const findPeerProcess = (launcher: Launcher) => Number(execFileSync('pgrep', ['-P', `${launcher.pid}`, '-f', 'peerProcess']))

function isRunning(process_: number) {
  try {
    return process.kill(process_, 0)
  } catch {
    return false
  }
}

async function share(launcher: Launcher, path: string) {
  const manifest: InstanceManifest = await launcher.call('InstanceManifestService', 'getInstanceManifest', { path, hashes: ['sha1'] })
  await launcher.call(PEERS, 'shareInstance', { instancePath: path, manifest })
}

async function receive(launcher: Launcher): Promise<InstanceManifest> {
  await vi.waitFor(async () => expect(await getConnection(launcher)).toHaveProperty('sharing'), 30_000)
  return (await getConnection(launcher)).sharing
}

journey('a friend takes over a shared game, also after the other launcher was killed half-way', async ({ home, start }) => {
  // Nothing of it may go through the proxy, to which "localhost" is another machine.
  const world = await World.start()
  const otherHome = await Home.create()
  try {
    const settings = { httpProxy: world.proxy, httpProxyEnabled: true }
    await Promise.all([home.skipSetup(settings), otherHome.skipSetup(settings)])
    const alice = await start({ world })
    const bob = await start({ world, home: otherHome })
    await connect(alice, bob)

    const path = await alice.call('InstanceService', 'createInstance', { name: 'Shared', runtime: { minecraft: '1.20.1' } })
    const contents = { 'config/a#b %23.txt': Buffer.from('small'), 'options.txt': Buffer.from('lang:de_de') }
    await mkdir(join(path, 'config'), { recursive: true })
    for (const [name, content] of Object.entries(contents)) await writeFile(join(path, name), content)
    await share(alice, path)
    const target = await bob.call('InstanceService', 'createInstance', { name: 'Mine', runtime: { minecraft: '1.20.1' } })
    await writeFile(join(target, 'options.txt'), 'lang:en_gb')
    const install = async () =>
      bob.call('InstanceInstallService', 'installInstanceFiles', { path: target, files: (await receive(bob)).files, oldFiles: [], isFromFriend: true })
    await install()
    for (const [name, content] of Object.entries(contents)) expect(await readFile(join(target, name)), name).toEqual(content)
    const [backup] = await readdir(join(target, '.backups'))
    expect(await readFile(join(target, '.backups', backup!, 'options.txt'), 'utf8')).toBe('lang:en_gb')

    await writeFile(join(path, 'config/large.bin'), randomBytes(150_000_000))
    await share(alice, path)
    await vi.waitFor(async () => expect((await receive(bob)).files).toHaveLength(3), 30_000)
    const failure = expect(install()).rejects.toBeDefined()
    const peerProcess = findPeerProcess(alice)
    await vi.waitFor(async () => expect((await readdir(otherHome.games, { recursive: true })).join()).toContain('large.bin'), { timeout: 30_000, interval: 20 })
    await alice.kill()
    await failure
    await vi.waitFor(() => expect(isRunning(peerProcess)).toBe(false), 10_000)
    expect(await readdir(join(target, 'config'))).toEqual(['a#b %23.txt'])

    const again = await start({ world })
    // Friends read their messages later, and the library gives up after half a minute.
    await connect(again, bob, 40_000)
    await share(again, path)
    await receive(bob)
    expect(await bob.call('InstanceInstallService', 'resumeInstanceInstall', target)).toBeUndefined()
    const digest = async (folder: string) => createHash('sha1').update(await readFile(join(folder, 'config/large.bin'))).digest('hex')
    expect(await digest(target)).toBe(await digest(path))
  } finally {
    await otherHome.remove()
    await world.close()
  }
})
