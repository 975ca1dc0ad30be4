/*
 * Runs two launchers on one machine, each with its own home, and tests what players do over a
 * connection between them. The players first swap tokens through the clipboard, then
 * `playTogether` joins worlds and a server through that connection, and Bob takes over files from
 * Alice. After a disconnect, they connect again, this time with tokens read from the services. The
 * launchers share one clipboard, so a token has to be pasted before the next `copy` replaces it.
 */
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { connect, createServer, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { promisify } from 'node:util'
import type { Page } from 'puppeteer-core'
import { expect, vi } from 'vitest'
import type { PeerConnection } from '#shared/state/PeerState'
import { waitForConnection } from '../driver/friends.ts'
import { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { startProcess } from '../driver/startProcess.ts'
import { buildGameJar } from '../world/game/buildGame.ts'
import { World } from '../world/World.ts'

/**
 * Tells this window from the launcher's main window, which is found by `index.html`.
 */
const WINDOW = /multiplayer\.html/

/** Raises a window like a click by the user does, as covered windows do not paint. */
const raise = (page: Page) => page.evaluate(() => (window as any).windowController.focus())

/**
 * `place` is a selector that limits the search to one part of the page, such as `.v-dialog`.
 * Without it, the whole page is searched.
 */
async function press(page: Page, name: string, place = '') {
  await raise(page)
  await page.locator(`${place} ::-p-aria([name="${name}"][role="button"])`).click()
}
const pressInDialog = (page: Page, name: string) => press(page, name, '.v-dialog')

async function copy(page: Page) {
  // The token for the other player changes until all ICE candidates are known.
  await page.waitForSelector('.v-dialog [role=progressbar]', { hidden: true })
  // The text "Copied!" is awaited afterwards, so that the other window does not paste what the
  // clipboard held before.
  await pressInDialog(page, 'Copy')
  await page.waitForSelector('.v-dialog ::-p-text(Copied!)')
}

/**
 * Pastes with the keyboard, so the text is whatever was copied last, in either launcher. The click
 * before it is needed to focus the field.
 */
async function paste(page: Page, field: string) {
  await raise(page)
  await page.locator(`.v-dialog ::-p-aria([name="${field}"][role="textbox"])`).click()
  await page.keyboard.down('Control')
  await page.keyboard.press('v')
  await page.keyboard.up('Control')
}

/**
 * Each click toggles a box, so the names must be of boxes that are not ticked yet.
 */
async function chooseFiles(page: Page, names: string[]) {
  await raise(page)
  for (const name of names) await page.locator(`.v-dialog ::-p-aria([name="${name}"][role="checkbox"])`).click()
}

/**
 * Also brings back a window that was hidden. The page is then the same as before.
 */
async function openWindow(launcher: Launcher) {
  await press(await launcher.page(), 'Multiplayer')
  return launcher.page(WINDOW)
}

async function openTab(page: Page, name: string) {
  await raise(page)
  await page.locator(`[role=tab] ::-p-text(${name})`).click()
}

/** Alice opens a world to the local network, forwards a port and runs a server. Bob can reach all three. */
async function playTogether(alice: Launcher, alicesWindow: Page, bobsWindow: Page, home: Home) {
  const jar = join(home.games, 'libraries/net/minecraft/server/castle/server-castle-bundled.jar')
  await buildGameJar(jar)
  // Port 0 lets the system choose free ports, which the game prints. The last act keeps the
  // process alive, so that both worlds stay open.
  const game = startProcess('java', ['-jar', jar, '--act', 'host:0 Castle', '--act', 'host:0', '--act', 'hang'], { stdio: ['ignore', 'pipe', 'ignore'] })
  let output = ''
  // Collects all output, as a line may arrive in several pieces.
  game.stdout!.on('data', (text) => (output += text))
  // The ports come in the order of the acts: first that of the world named Castle, then the one
  // that Alice forwards by hand.
  const [world, forwarded] = await vi.waitFor(() => {
    const ports = [...output.matchAll(/World at (\d+)/g)].map(([, port]) => port!)
    expect(ports).toHaveLength(2)
    return ports
  }, 60_000)
  // Runs a second game that joins a world by its name and then ends. `ownPort` is the port where
  // the world really is, so an answer must have come through another one, opened by a launcher.
  const joinWorld = async (name: string, ownPort: unknown) =>
    (await promisify(execFile)('java', ['-jar', jar, '--act', `join:${name} ${ownPort}`], { timeout: 30_000 })).stdout
  // The game ignores the world at its own port: on one machine, it could join there without the launchers.
  expect(await joinWorld('Castle', world)).toContain('Answer: Hello Castle')

  for (const page of [alicesWindow, bobsWindow]) await openTab(page, 'Settings')
  await raise(alicesWindow)
  await alicesWindow.locator('::-p-aria([name="Port"])').fill(forwarded!)
  await press(alicesWindow, 'Forwarded Ports')
  await raise(bobsWindow)
  // Each matching item starts with its port, which `parseInt` reads up to the first character that
  // is no digit. Other items become empty arrays, which `flatMap` drops.
  const listPorts = () =>
    bobsWindow.$$eval('main .v-list-item', (items) =>
      items.map((item) => item.textContent!).flatMap((text) => (text.includes('forwarded by Alice') ? parseInt(text) : [])),
    )
  // Returns what the port sends back until it closes the connection. A refused connection or five
  // seconds of silence gives an empty text, so one dead port does not make the whole check fail.
  const sayHello = async (port: number) => {
    const socket = connect(port, '127.0.0.1').setTimeout(5000, () => socket.destroy(new Error('silent')))
    socket.write('Hello\n')
    return text(socket).catch(() => '')
  }
  // Other games on this machine may be in the list too.
  await vi.waitFor(async () => {
    const answers = await Promise.all((await listPorts()).map(sayHello))
    // The two are the Castle world and the forwarded port. Answers such as `Hello`, nothing,
    // `Hello` would pass, as the silent port is not counted.
    expect(answers.filter((answer) => answer === 'Hello\n')).toHaveLength(2)
  }, 60_000)
  // Ends the first two worlds before the server is tested.
  game.kill()

  // Finds a free port by listening for a moment. The number must be known in advance, as it goes
  // into the server's properties and its acts, and `joinWorld` has to ignore it.
  const holder = createServer().listen(0)
  await once(holder, 'listening')
  const { port } = holder.address() as AddressInfo
  holder.close()
  for (const page of [alicesWindow, bobsWindow]) await openTab(page, 'Connections')
  await mkdir(join(home.games, 'versions/castle'), { recursive: true })
  await writeFile(join(home.games, 'versions/castle/server.json'), JSON.stringify({ id: 'castle', mainClass: 'standin.StandInGame', arguments: { game: [] } }))
  const instance = await alice.call('InstanceService', 'createInstance', { name: 'Server', runtime: { minecraft: '1.20.1' } })
  await mkdir(join(instance, 'server'))
  await writeFile(join(instance, 'server/server.properties'), `server-port=${port}`)
  // Here the acts are in a system property, separated by `|`, as the launcher builds the command
  // line itself.
  const vmOptions = [`-Dacts=host:${port}|hang`]
  const server = await alice.call('LaunchService', 'launch', { version: 'castle', gameDirectory: instance, java: 'java', side: 'server', vmOptions })
  // The server needs time to start and to be announced, so failed attempts to join are repeated.
  // Its world is found by the name Alice.
  await vi.waitFor(async () => expect(await joinWorld('Alice', port)).toContain('Answer: Hello Alice'), 60_000)
  await alice.call('LaunchService', 'kill', server)
}

journey('two players connect by tokens that they copy and paste, play together, and one takes over files that the other shares', async ({ home, start }) => {
  const world = await World.start()
  const otherHome = await Home.create()
  // Prepares a home with a signed-in user before its launcher starts. `selectedProfile` has to be
  // a key of `profiles`, and the name is what the other player sees.
  const startFor = async (name: string, home: Home) => {
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
    const id = `x://${name}@dev`
    const profiles = { [name]: { id: name, name, textures: { SKIN: { url: '' } } } }
    const user = { id, username: name, authority: 'x://dev', invalidated: false, expiredAt: -1, profiles, selectedProfile: name }
    await writeFile(join(home.data, 'user.json'), JSON.stringify({ users: { [id]: user } }))
    return start({ world, home })
  }
  try {
    const alice = await startFor('Alice', home)
    const bob = await startFor('Bob', otherHome)
    const alicesWindow = await openWindow(alice)
    const bobsWindow = await openWindow(bob)

    await press(alicesWindow, 'Initiate Connection')
    await pressInDialog(alicesWindow, 'Start')
    await copy(alicesWindow)
    // Users who try this for the first time often both start a connection.
    await press(bobsWindow, 'Initiate Connection')
    await pressInDialog(bobsWindow, 'Start')
    await bobsWindow.waitForSelector('main ::-p-text(Waiting peer description)')
    await pressInDialog(bobsWindow, 'Cancel')
    await press(bobsWindow, 'Manually Connect')
    await bobsWindow.locator('.v-menu ::-p-text(Join)').click()
    // The clipboard still holds Alice's token, as Bob has not copied his own.
    await paste(bobsWindow, 'Remote Token')
    await pressInDialog(bobsWindow, 'Next')
    // Bob's answer now replaces Alice's token in the clipboard, and she pastes it below to
    // complete the connection.
    await copy(bobsWindow)
    await pressInDialog(bobsWindow, 'Complete')
    await bobsWindow.waitForSelector('.v-dialog ::-p-aria([name="Enter Remote Token"][role="textbox"])')
    await pressInDialog(alicesWindow, 'Next')
    await paste(alicesWindow, 'Enter Remote Token')
    await pressInDialog(alicesWindow, 'Confirm')
    await alicesWindow.waitForSelector('main ::-p-text(Bob)')
    await bobsWindow.waitForSelector('main ::-p-text(Alice)')
    await bobsWindow.waitForSelector('.v-dialog.v-overlay--active', { hidden: true })
    // Ends the connection that Bob began himself. The one with Alice has to survive, as everything
    // up to the next disconnect runs over it.
    await press(bobsWindow, 'Disconnect')
    await pressInDialog(bobsWindow, 'Confirm')

    await playTogether(alice, alicesWindow, bobsWindow, home)

    const path = await alice.call('InstanceService', 'createInstance', { name: 'Shared', runtime: { minecraft: '1.20.1' } })
    await mkdir(join(path, 'config'))
    // The three files have different fates: `theirs.txt` is shared and taken, `secret.txt` is
    // never shared, and `options.txt` is shared but not taken.
    for (const name of ['config/theirs.txt', 'config/secret.txt', 'options.txt']) await writeFile(join(path, name), 'from Alice')
    const [alicesPage, bobsPage] = [await alice.page(/index\.html/), await bob.page(/index\.html/)]
    await raise(alicesPage)
    await alicesPage.locator('nav [aria-label="Shared"]').click()
    await press(alicesWindow, 'Share Instance Config')
    await alicesPage.locator('.v-dialog ::-p-text(config)').click()
    await chooseFiles(alicesPage, ['config/theirs.txt', 'options.txt'])
    await pressInDialog(alicesPage, 'Share')

    await press(bobsPage, 'Download', '.v-snackbar')
    // Ticking the folder selects what is in it, which is only `theirs.txt`, as Alice did not share
    // the other file.
    await chooseFiles(bobsPage, ['config'])
    await pressInDialog(bobsPage, 'Download')
    await bobsPage.waitForSelector('::-p-text(Download Instance from Alice)')
    const [{ path: target }] = (await bob.call('InstanceService', 'getSharedInstancesState')).instances
    expect(await readFile(join(target, 'config/theirs.txt'), 'utf8')).toBe('from Alice')
    expect(await readdir(join(target, 'config'))).toEqual(['theirs.txt'])
    // The file may be missing or have other content. It only must not be the one from Alice.
    expect(await readFile(join(target, 'options.txt'), 'utf8').catch(() => '')).not.toContain('Alice')

    // The window was only hidden, so its connection still exists.
    await bobsWindow.evaluate(() => (window as any).windowController.hide())
    await openWindow(bob)
    await press(bobsWindow, 'Disconnect')
    await pressInDialog(bobsWindow, 'Confirm')
    // Waits until Alice's side has noticed too, so that the next connection starts from none.
    await alicesWindow.waitForFunction(() => !document.querySelector('main')!.textContent!.includes('Connected'))

    // The dialog with Bob's answer closes when the connection works.
    const id = await alice.call('PeerServiceKey', 'initiate')
    // Both launchers use the same id for their ends of a connection, so this finds either one. The
    // description is final only once gathering is complete.
    const hasToken = (connection: PeerConnection) => connection.id === id && connection.iceGatheringState === 'complete'
    const offer = await waitForConnection(alice, hasToken)
    await press(bobsWindow, 'Manually Connect')
    await bobsWindow.locator('.v-menu ::-p-text(Join)').click()
    await bobsWindow.locator('.v-dialog ::-p-aria([name="Remote Token"][role="textbox"])').fill(offer.localDescriptionSDP)
    await pressInDialog(bobsWindow, 'Next')
    const answer = await waitForConnection(bob, hasToken)
    await bobsWindow.waitForSelector('.v-dialog ::-p-text(Complete)')
    // Passes the answer to Alice without her window, while Bob's dialog is still open.
    await alice.call('PeerServiceKey', 'setRemoteDescription', { type: 'answer', description: answer.localDescriptionSDP })
    await bobsWindow.waitForSelector('.v-dialog.v-overlay--active', { hidden: true })

    // Encoding turns `://` into `%3A%2F%2F`, so the address adds no colons to those that separate
    // the parts of the link.
    const link = `authlib-injector:yggdrasil-server:${encodeURIComponent('https://other.example/api/yggdrasil')}`
    await bobsWindow.evaluate((url) => {
      const dataTransfer = new DataTransfer()
      dataTransfer.setData('tarq/url', url)
      document.querySelector('main')!.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
    }, link)
    // As one text, the metadata can be searched for the address wherever it stands.
    const listServers = async () => JSON.stringify(await bob.call('UserService', 'getSupportedAuthorityMetadata'))
    await expect.poll(listServers).toContain('https://other.example/api/yggdrasil')
  } finally {
    await otherHome.remove()
    await world.close()
  }
})
