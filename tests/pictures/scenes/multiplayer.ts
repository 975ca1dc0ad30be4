/*
 * Shows the multiplayer window in its various states, and the dialogs in the main window that
 * depend on a connected player. Scenes that use the separate window return its stage, which tells
 * the photographer to take that window, while those that return nothing are photographed in the
 * main one. For real connections a second launcher plays the friend. It starts when first needed,
 * stays connected across several scenes, and is ended by 'multiplayer-ended', so the order of the
 * scenes matters.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { connectFriends, shareGame, waitForConnection } from '../../driver/friends.ts'
import { Home } from '../../driver/Home.ts'
import { Launcher } from '../../driver/Launcher.ts'
import { Stage, type Scenes } from '../Stage.ts'

/**
 * Asks the main window to open the other one, then finds that window by its address and brings it
 * to the front.
 */
const openMultiplayer = async (stage: Stage) => {
  await stage.page.evaluate(() => (window as any).windowController.openMultiplayerWindow())
  const window = await Stage.open(stage.backstage, /multiplayer\.html/)
  await window.raise()
  // Closes dialogs that the previous picture left open in that window.
  await window.closeLayers()
  return window
}

/** Opens a dialog for connecting to a player by token. */
async function connectManually(window: Stage, way: 'initiateConnection' | 'joinManual') {
  await window.press('multiplayer.manualConnect')
  await window.pressText(`multiplayer.${way}`, '.v-menu')
}

/**
 * Goes on until the launcher's own token is ready. Waiting with `hidden` ends when no progress bar
 * is visible.
 */
const initiate = async (stage: Stage) => {
  const window = await openMultiplayer(stage)
  await connectManually(window, 'initiateConnection')
  await window.press('multiplayer.start', '.v-dialog')
  await window.page.waitForSelector('.v-dialog [role=progressbar]', { hidden: true })
  return window
}

/** The other player's launcher, shared by all pictures that need one. */
let friend: { launcher: Launcher; home: Home } | undefined

/**
 * Starts the friend with a home of its own on the same display and connects it to the launcher
 * being photographed. Later calls return the same launcher without connecting again.
 */
async function meetFriend({ backstage }: Stage): Promise<Launcher> {
  if (friend) return friend.launcher
  const home = await Home.create()
  await home.skipSetup({ locale: 'en' })
  const launcher = await Launcher.start({ home, display: backstage.display })
  // Stored before connecting, so that 'multiplayer-ended' can still end the launcher and remove
  // its home if the connection fails.
  friend = { launcher, home }
  await connectFriends(launcher, backstage.launcher)
  return launcher
}

/** Pictures of the multiplayer window, and of the dialogs for sharing games with a friend. */
export const multiplayerScenes: Scenes = {
  async multiplayer(stage) {
    return openMultiplayer(stage)
  },
  async 'multiplayer-network'(stage) {
    const window = await openMultiplayer(stage)
    // Shows the state of a network with a router that supports UPnP, and of a joined group.
    await window.page.evaluate(async () => {
      const state = await (globalThis as any).serviceChannels.open('PeerServiceKey').call('getPeerState')
      state.natDeviceSet({ friendlyName: 'Box 7', modelName: 'B7', modelURL: 'https://box.example/', manufacturer: 'Maker', manufacturerURL: '' })
      state.natTypeSet('Restrict Port NAT')
      state.ipsSet(['203.0.113.7'])
      state.groupSet({ group: 'lantern-7', state: 'connected' })
      state.pingSet({ ping: 42, timestamp: Date.now() })
    })
    return window
  },
  async 'multiplayer-menu'(stage) {
    const window = await openMultiplayer(stage)
    await window.click('#manual-connect-button')
    return window
  },
  async 'multiplayer-settings'(stage) {
    const window = await openMultiplayer(stage)
    await window.click('[role=tab]:last-child')
    return window
  },
  async 'multiplayer-initiate'(stage) {
    const window = await openMultiplayer(stage)
    // The previous scene left the last tab open in this window, so this one returns to the first.
    await window.click('[role=tab]:first-child')
    await connectManually(window, 'initiateConnection')
    return window
  },
  async 'multiplayer-initiate-2'(stage) {
    return initiate(stage)
  },
  async 'multiplayer-initiate-3'(stage) {
    const window = await initiate(stage)
    // Continues from the step shown in 'multiplayer-initiate-2'.
    await window.press('multiplayer.next', '.v-dialog')
    await window.press('multiplayer.confirm', '.v-dialog')
    return window
  },
  async 'multiplayer-receive'(stage) {
    const window = await openMultiplayer(stage)
    await connectManually(window, 'joinManual')
    await window.press('multiplayer.next', '.v-dialog')
    return window
  },
  async 'multiplayer-receive-2'(stage) {
    const other = await meetFriend(stage)
    await other.call('PeerServiceKey', 'initiate')
    // Only when the gathering of ICE candidates is complete does the description contain all
    // addresses under which the friend can be reached.
    const { localDescriptionSDP } = await waitForConnection(other, ({ iceGatheringState }) => iceGatheringState === 'complete')
    const window = await openMultiplayer(stage)
    await connectManually(window, 'joinManual')
    await window.page.locator('.v-dialog textarea').fill(localDescriptionSDP)
    await window.press('multiplayer.next', '.v-dialog')
    return window
  },
  async 'multiplayer-friend'(stage) {
    const other = await meetFriend(stage)
    // Takes the friend's first game, whose folder receives a file to share.
    const [{ path }] = (await other.call('InstanceService', 'getSharedInstancesState')).instances
    writeFileSync(join(path, 'options.txt'), 'fov:0.5')
    await shareGame(other, path)
    // The notice appears in the main window, so this waits there before the other window is opened
    // and raised.
    await stage.page.waitForSelector('.v-snackbar')
    const window = await openMultiplayer(stage)
    await window.page.$eval('.v-list .v-list-item:last-child', (item) => item.scrollIntoView())
    return window
  },
  async 'multiplayer-notice'(stage) {
    // Earlier scenes raised the multiplayer window, so the main one has to come to the front
    // again. The notice comes from the game shared in 'multiplayer-friend'.
    await stage.raise()
    await stage.page.waitForSelector('.v-snackbar')
  },
  async 'multiplayer-download'(stage) {
    await stage.raise()
    const { connections } = await stage.call('PeerServiceKey', 'getPeerState')
    // Picks the connection whose player is sharing something. If there is none, reading `id`
    // throws and the picture is noted as not reached.
    await stage.openDialog('share-instance', connections.find(({ sharing }: { sharing?: object }) => sharing).id)
    await stage.page.waitForSelector('.v-dialog ::-p-aria([role="checkbox"])')
  },
  async 'multiplayer-ended'(stage) {
    // The launcher quits before its home is removed, as it uses those files while running. If no
    // friend was ever started, both calls are skipped.
    await friend?.launcher.quit()
    await friend?.home.remove()
    friend = undefined
    const window = await openMultiplayer(stage)
    await window.page.$eval('.v-list .v-list-item:last-child', (item) => item.scrollIntoView())
    return window
  },
  async 'multiplayer-gone'(stage) {
    await stage.raise()
    // The id belongs to no connected player, which gives the dialog the case of a friend who has
    // left.
    await stage.openDialog('share-instance', 'nobody')
  },
  async 'multiplayer-gone-2'(stage) {
    await stage.openDialog('add-instance-dialog', { format: 'peer', connection: 'nobody' })
  },
}
