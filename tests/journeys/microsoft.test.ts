import { copyFile, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fetch } from 'undici'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { startKeyring } from '../driver/keyring.ts'
import { createScriptedGame } from '../driver/scriptedGame.ts'
import { serveMicrosoft } from '../world/microsoft.ts'
import { World } from '../world/World.ts'

/** Opens a sign-in page and agrees, like the user in the browser. */
async function agree(world: World, page: string) {
  const { headers } = await fetch(page, { dispatcher: world.dispatcher, redirect: 'manual' })
  expect((await fetch(headers.get('location')!)).status).toBe(200)
}

journey('a player signs in with Microsoft in the browser, and stays signed in until Microsoft refuses', async ({ home, start }) => {
  const world = await World.start()
  const account = serveMicrosoft(world)
  const notes = home.path('opened')
  await home.chooseBrowser(`echo "$1" >> '${notes}'`)
  const getOpenedPages = async () => (await readFile(notes, 'utf8').catch(() => '')).split('\n').filter(Boolean)
  const env = { ...(await startKeyring(home)), MICROSOFT_CLIENT_ID: 'launcher-id' }
  const settings = { httpProxy: world.proxy, httpProxyEnabled: true }
  await home.skipSetup(settings)
  try {
    const first = await start({ world, env })
    await first.click('Log in')
    await first.fill('Microsoft Account', account.username)
    await (await first.page()).keyboard.press('Enter')
    await expect.poll(getOpenedPages).toHaveLength(1)
    await agree(world, (await getOpenedPages())[0]!)
    await first.see('Token Valid Until')
    expect(await first.quit()).toBe(0)

    /** Makes the game's token expire, as it does after a day. Returns the account's id. */
    const expire = async () => {
      const { users } = await home.readJson('user.json')
      const [user] = Object.values<any>(users)
      await writeFile(join(home.data, 'user.json'), JSON.stringify({ users: { [user.id]: { ...user, expiredAt: 1 } } }))
      account.gameTokens.clear()
      return user.id as string
    }
    const id = await expire()
    const second = await start({ world, env })
    await second.see('Alex')
    await expect.poll(() => account.gameTokens.size).toBe(1)
    expect(await second.quit()).toBe(0)

    // A shortcut starts the game even without a network connection.
    await expire()
    await home.configure({ ...settings, httpProxy: 'http://127.0.0.1:1' })
    const list = home.path('arguments')
    const { request, goOn } = await createScriptedGame(home, `echo "$@" > '${list}'`)
    const file = join(home.games, 'versions/scripted/scripted.json')
    const version = JSON.parse(await readFile(file, 'utf8'))
    await writeFile(file, JSON.stringify({ ...version, arguments: { game: ['--username', '${auth_player_name}'], jvm: [] } }))
    const instance = { name: 'One', version: 'scripted', java: request.java, runtime: { minecraft: 'scripted' } }
    await writeFile(join(request.gameDirectory, 'instance.json'), JSON.stringify(instance))
    await writeFile(join(home.data, 'instances.json'), JSON.stringify({ instances: [request.gameDirectory], selectedInstance: '' }))
    await goOn()
    const third = await start({ env, args: ['launch', id, request.gameDirectory] })
    await expect.poll(() => readFile(list, 'utf8').catch(() => '')).toContain('--username Alex')
    await third.quit()
    expect((await home.readJson('user.json')).users[id]).toMatchObject({ invalidated: false, username: account.username })

    account.refreshTokens.clear()
    await home.configure(settings)
    const last = await start({ world, env })
    await last.click('Alex')
    await last.see('Expired')
    expect(await getOpenedPages()).toHaveLength(1)
    await (await last.page()).locator('::-p-aria([name="Refresh Account"])').click()
    await expect.poll(getOpenedPages).toHaveLength(2)
    await agree(world, (await getOpenedPages())[1]!)
    await last.see('Token Valid Until')
    expect(await last.quit()).toBe(0)

    const logs = join(home.data, 'logs')
    const files = [join(home.data, 'user.json'), ...(await readdir(logs)).map((name) => join(logs, name))]
    for (const file of files) expect(await readFile(file, 'utf8'), file).not.toMatch(/secret-|\.secret/)
  } finally {
    await world.close()
  }
})

journey('a player signs in with a code, changes skin and cape, and has servers that check accounts', async ({ home, start }) => {
  const world = await World.start()
  const account = serveMicrosoft(world)
  await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true })
  try {
    const env = { MICROSOFT_CLIENT_ID: 'launcher-id', BROWSER_ARGUMENTS: '--enable-unsafe-swiftshader' }
    const launcher = await start({ world, env })
    await launcher.click('Log in')
    await launcher.fill('Microsoft Account', account.username)
    await launcher.click('Sign in with a device code')
    await launcher.see('ABCD1234')
    // The code is still there after the user has closed the menu and opened it again.
    const page = await launcher.page()
    await page.keyboard.press('Escape')
    await page.waitForSelector('.v-menu .v-card', { hidden: true })
    await page.locator('#user-avatar').click()
    await launcher.see('ABCD1234')
    account.hasEnteredCode = true
    await launcher.see('Slim Arms')

    // Wait until the page has drawn the skin: calling `getContext('2d')` earlier would make the canvas unusable for WebGL.
    await page.waitForFunction(() => document.querySelector('canvas')!.width !== 300)
    expect(await page.evaluate(() => document.querySelector('canvas')!.getContext('2d'))).toBeNull()

    const skin = home.path('my skin.png')
    await copyFile(join(import.meta.dirname, '../../ui/assets/steve_skin.png'), skin)
    await launcher.drop(skin)
    await launcher.click('Change Cape')
    await launcher.click('Migrator')
    await launcher.click('Upload Skin')
    await expect.poll(() => account.profile.skins[0]!.variant).toBe('CLASSIC')
    expect(account.profile.capes.map(({ state }) => state)).toEqual(['ACTIVE', 'INACTIVE'])

    // A new server of this player checks accounts. Otherwise, anybody could join with the name of an operator.
    await page.keyboard.press('Escape')
    await launcher.call('InstanceService', 'createInstance', { name: 'Castle', runtime: { minecraft: '1.20.1' } })
    await page.locator('nav [aria-label="Castle"]').click({ button: 'right' })
    await launcher.click('Launch localhost server')
    await page.locator('.v-dialog ::-p-aria([name="Online Mode"]):checked').wait()
    expect(await launcher.quit()).toBe(0)
    const [user] = Object.values<any>((await home.readJson('user.json')).users)
    expect(user.profiles[user.selectedProfile].textures.SKIN.url).toBe(account.profile.skins[0]!.url)
  } finally {
    await world.close()
  }
})
