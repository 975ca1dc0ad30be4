import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { World } from '../world/World.ts'

const WINDOW = /multiplayer\.html/

/** Raises a window, as a user's click does: what is covered paints no frames. */
const raise = (page: Page) => page.evaluate(() => (window as any).windowController.focus())

async function press(page: Page, name: string, place = '') {
  await raise(page)
  await page.locator(`${place} ::-p-aria([name="${name}"][role="button"])`).click()
}
const pressInDialog = (page: Page, name: string) => press(page, name, '.v-dialog')

async function copyToken(page: Page) {
  await pressInDialog(page, 'Copy')
  // On a busy machine, the other player would paste what was copied before.
  await page.waitForSelector('.v-dialog .v-btn.text-success')
}

async function paste(page: Page, field: string) {
  await raise(page)
  await page.locator(`.v-dialog ::-p-aria([name="${field}"][role="textbox"])`).click()
  await page.keyboard.down('Control')
  await page.keyboard.press('v')
  await page.keyboard.up('Control')
}

async function chooseFiles(page: Page, names: string[]) {
  await raise(page)
  for (const name of names) await page.locator(`.v-dialog ::-p-aria([name="${name}"][role="checkbox"])`).click()
}

async function openWindow(launcher: Launcher) {
  await press(await launcher.page(), 'Multiplayer')
  return launcher.page(WINDOW)
}

journey('two players connect by tokens that they copy and paste, and one takes over files that the other shares', async ({ home, start }) => {
  const world = await World.start()
  const otherHome = await Home.create()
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
    // Alice's connections are the library's, and Bob's those of his window.
    await raise(bobsWindow)
    await bobsWindow.locator('::-p-aria([name="Global Settings"][role="tab"])').click()
    await bobsWindow.locator('::-p-aria([name="P2P Kernel"][role="combobox"])').click()
    await bobsWindow.locator('.v-menu ::-p-text(WebRTC)').click()
    await bobsWindow.locator('::-p-aria([name="Connections"][role="tab"])').click()

    await press(alicesWindow, 'Initiate Connection')
    await pressInDialog(alicesWindow, 'Start')
    await copyToken(alicesWindow)
    await press(bobsWindow, 'Join')
    await paste(bobsWindow, 'Remote Token')
    await pressInDialog(bobsWindow, 'Next')
    await copyToken(bobsWindow)
    await pressInDialog(alicesWindow, 'Next')
    await paste(alicesWindow, 'Enter Remote Token')
    await pressInDialog(alicesWindow, 'Confirm')
    await alicesWindow.waitForSelector('main ::-p-text(Bob)')
    await bobsWindow.waitForSelector('main ::-p-text(Alice)')

    const path = await alice.call('InstanceService', 'createInstance', { name: 'Shared', runtime: { minecraft: '1.20.1' } })
    await mkdir(join(path, 'config'))
    for (const name of ['config/theirs.txt', 'config/secret.txt', 'options.txt']) await writeFile(join(path, name), 'from Alice')
    const [alicesPage, bobsPage] = [await alice.page(/index\.html/), await bob.page(/index\.html/)]
    await raise(alicesPage)
    await alicesPage.locator('nav [aria-label="Shared"]').click()
    await press(alicesWindow, 'Share Instance Config')
    await alicesPage.locator('.v-dialog ::-p-text(config)').click()
    await chooseFiles(alicesPage, ['config/theirs.txt', 'options.txt'])
    await pressInDialog(alicesPage, 'Share')

    await press(bobsPage, 'Download', '.v-snackbar')
    await chooseFiles(bobsPage, ['config'])
    await pressInDialog(bobsPage, 'Download')
    await bobsPage.waitForSelector('::-p-text(Download Instance from Alice)')
    const [{ path: target }] = (await bob.call('InstanceService', 'getSharedInstancesState')).instances
    expect(await readFile(join(target, 'config/theirs.txt'), 'utf8')).toBe('from Alice')
    expect(await readdir(join(target, 'config'))).toEqual(['theirs.txt'])
    expect(await readFile(join(target, 'options.txt'), 'utf8')).not.toContain('Alice')

    // The window comes back as it was, with the connection in it.
    await bobsWindow.evaluate(() => (window as any).windowController.hide())
    await openWindow(bob)
    await press(bobsWindow, 'Disconnect')
    await pressInDialog(bobsWindow, 'Confirm')
    await alicesWindow.waitForFunction(() => !document.querySelector('main')!.textContent!.includes('Connected'), { polling: 50 })

    const link = `authlib-injector:yggdrasil-server:${encodeURIComponent('https://other.example/api/yggdrasil')}`
    await bobsWindow.evaluate((url) => {
      const dataTransfer = new DataTransfer()
      dataTransfer.setData('tarq/url', url)
      document.querySelector('main')!.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
    }, link)
    const listServers = async () => JSON.stringify(await bob.call('UserService', 'getSupportedAuthorityMetadata'))
    await expect.poll(listServers).toContain('https://other.example/api/yggdrasil')
  } finally {
    await otherHome.remove()
    await world.close()
  }
})
