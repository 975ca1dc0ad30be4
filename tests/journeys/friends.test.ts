import { execFile, execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import type { Page } from 'puppeteer-core'
import { expect, vi } from 'vitest'
import { connectFriends, readSharedManifest, shareGame, waitForConnection } from '../driver/friends.ts'
import { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { listFiles } from '../support/listFiles.ts'
import { World } from '../world/World.ts'

/** Size of the large file, in bytes. Its transfer takes long enough to be interrupted. */
const LARGE = 60_000_000

/** Id of the process that holds a launcher's connections. */
const findPeerProcess = (launcher: Launcher) => Number(execFileSync('pgrep', ['-P', `${launcher.pid}`, '-f', 'peerProcess']))

function isRunning(process_: number) {
  try {
    return process.kill(process_, 0)
  } catch {
    return false
  }
}

async function createGame(path: string, files: Record<string, string | Buffer>) {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(path, name)), { recursive: true })
    await writeFile(join(path, name), content)
  }
}

/** Differences between two game folders, without the launcher's own files. */
async function compare(one: string, other: string) {
  const own = ['instance*.json', '.backups', '.install-profile*', 'friend-mods.json'].flatMap((name) => ['-x', name])
  return promisify(execFile)('diff', ['-r', ...own, one, other]).then(
    () => '',
    ({ stdout }) => stdout,
  )
}

const press = (page: Page, name: string, place = '') => page.locator(`${place} ::-p-aria([name="${name}"][role="button"])`).click()

journey('a friend takes over a shared game, also after either launcher was killed half-way', async ({ home, start }) => {
  // The launchers use a proxy, which connections between the players must not go through: there, "localhost" is another machine.
  const world = await World.start()
  const otherHome = await Home.create()
  try {
    const settings = { httpProxy: world.proxy, httpProxyEnabled: true, locale: 'en' }
    await Promise.all([home.skipSetup(settings), otherHome.skipSetup(settings)])
    let alice = await start({ world })
    let bob = await start({ world, home: otherHome })
    await connectFriends(alice, bob)

    const path = await alice.call('InstanceService', 'createInstance', { name: 'Shared', runtime: { minecraft: '1.20.1' } })
    const [{ path: target }] = (await bob.call('InstanceService', 'getSharedInstancesState')).instances
    await createGame(path, { 'config/a#b %23.txt': 'small', 'options.txt': 'lang:de_de', 'mods/large.jar': randomBytes(LARGE) })
    await createGame(target, { 'options.txt': 'lang:en_gb' })

    const download = async () => {
      const page = await bob.page()
      await page.bringToFront()
      await press(page, 'Download', '.v-snackbar')
      for (const name of ['config', 'mods', 'options.txt']) await page.locator(`.v-dialog ::-p-aria([name="${name}"][role="checkbox"])`).click()
      await press(page, 'Download', '.v-dialog')
    }
    const waitForLargeFile = () => vi.waitFor(() => expect(listFiles(otherHome.games).join()).toContain('large.jar'), { timeout: 60_000, interval: 20 })

    await shareGame(alice, path)
    await download()
    await waitForLargeFile()
    const peerProcess = findPeerProcess(alice)
    await alice.kill()
    await bob.see('is gone')
    await vi.waitFor(() => expect(isRunning(peerProcess)).toBe(false), 60_000)
    expect(await readFile(join(target, 'options.txt'), 'utf8')).toBe('lang:en_gb')
    expect(await readdir(join(target, 'mods'))).toEqual([])

    await createGame(path, { 'options.txt': 'lang:fr_fr' })
    alice = await start({ world })
    // The button cannot resume the download yet, as Alice is not connected.
    const goOn = async () => (await bob.page()).locator('#launch-button').click()
    await (await bob.page()).locator('.v-snackbar ::-p-aria([role="button"])').click()
    await goOn()
    await bob.see('is gone')
    // The pause is longer than the WebRTC library's timeout of 30 seconds, as friends may read their messages late.
    await connectFriends(alice, bob, 35_000)
    await shareGame(alice, path)
    await waitForConnection(bob, ({ sharing }) => sharing)
    await goOn()
    await waitForLargeFile()
    await bob.kill()
    expect(await readFile(join(target, 'options.txt'), 'utf8')).toBe('lang:en_gb')
    bob = await start({ world, home: otherHome })
    await connectFriends(alice, bob)
    await waitForConnection(bob, ({ sharing }) => sharing)
    await goOn()
    await vi.waitFor(async () => expect(await compare(path, target)).toBe(''), 60_000)
    const [backup] = await readdir(join(target, '.backups'))
    expect(await readFile(join(target, '.backups', backup!, 'options.txt'), 'utf8')).toBe('lang:en_gb')

    // Files that already exist are not requested again, so this works although Alice no longer shares the game.
    const { files } = await readSharedManifest(bob, await waitForConnection(bob, ({ sharing }) => sharing))
    await alice.call('PeerServiceKey', 'shareInstance', { instancePath: path })
    await waitForConnection(bob, ({ sharing }) => !sharing)
    await bob.call('InstanceInstallService', 'installInstanceFiles', { kind: 'friend', path: target, files })

    // Deleting a game also stops sharing it.
    await shareGame(alice, path)
    await waitForConnection(bob, ({ sharing }) => sharing)
    await alice.call('InstanceService', 'deleteInstance', path)
    await waitForConnection(bob, ({ sharing }) => !sharing)
  } finally {
    await otherHome.remove()
    await world.close()
  }
})
