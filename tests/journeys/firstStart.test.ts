/*
 * Covers the setup pages of a first start, once with the keyboard alone and once with a sign-in.
 * The second journey runs against a local account server and goes through a wrong password, a
 * server that does not answer, a success, and a forgotten session. Its steps build on each other,
 * as the dialog keeps the server and the email address while only the password is typed again.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { GAMES_ON_SECOND_DRIVE, isWine } from '../wine/driver.ts'
import { World } from '../world/World.ts'
import { serveYggdrasil } from '../world/yggdrasil.ts'

journey('a new player who agrees to everything presses Enter three times', async ({ display, home, start }) => {
  const launcher = await start()
  const page = await launcher.page()
  for (const button of ['Next', 'Next', 'Start']) {
    // The test never sets the focus itself. Each page has to focus its main button, or this wait
    // fails and Enter is not pressed.
    await page.waitForFunction((text) => document.activeElement?.textContent === text, {}, button)
    await display.xdotool('key', 'Return')
  }
  await launcher.see('Minecraft')
  expect(await readFile(join(home.data, 'root'), 'utf8')).toBe(isWine ? GAMES_ON_SECOND_DRIVE : home.games)
  expect((await launcher.call('BaseService', 'getSettings')).invalidGameDataPath).toBeUndefined()
  await launcher.quit()
  // The file is read after the launcher has quit, so that the settings have been saved.
  expect(await home.readJson('setting.json')).toMatchObject({ locale: 'en', theme: 'system' })
})

journey('a player signs in on the first start, and again when the server has forgotten them', async ({ home, start }) => {
  const world = await World.start()
  try {
    // These are the server's own tokens, so clearing them later makes it forget the player.
    const { tokens } = serveYggdrasil(world, { username: 'alex@mail.example', password: 'open sesame', name: 'Alex' })
    await home.configure({ httpProxy: world.proxy, httpProxyEnabled: true })
    const launcher = await start({ world })
    const page = await launcher.page()
    const press = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click()
    const signIn = async (password: string) => {
      await launcher.fill('Password', password)
      await page.keyboard.press('Enter')
    }

    await press('Dark')
    await expect.poll(async () => (await launcher.call('BaseService', 'getSettings')).theme).toBe('dark')
    for (const button of ['Next', 'Next', 'Add Account']) await press(button)
    await page.locator('::-p-aria([name="Authentication Service"])').click()
    await launcher.click('Add Authentication Server')
    await launcher.fill('Add Authentication Server', 'accounts.example')
    await press('Add')
    await launcher.fill('Email Address', 'alex@mail.example')
    // A wrong password comes first, to show that the form can be used again after the error.
    await signIn('open barley')
    await launcher.see('Invalid credentials')

    // If the sign-in server does not answer, the user can cancel and sign in again at once.
    world.disturb(/authenticate/, { delay: 600_000 }, 1)
    await signIn('open sesame')
    // The answer is held back for 600,000 ms, which is 10 minutes, so the way to cancel has to
    // show while the request is still open.
    await launcher.see('Cancel')
    await press('Skip for now')
    // Only one request is delayed, so this second sign-in gets its answer even though the first is
    // still waiting.
    await press('Add Account')
    await signIn('open sesame')
    await launcher.see('Token Valid Until')
    await press('Start')
    await page.locator('.driver-popover-close-btn').click()

    // The launcher still holds its token, but the server no longer accepts it. Refreshing must
    // lead to a new sign-in instead of a plain failure.
    tokens.clear()
    await press('Alex')
    await press('Refresh Account')
    await launcher.see('Please re-login')
    await signIn('open sesame')
    await press('Remove Account')
    await press('Remove')
    await expect.poll(async () => (await launcher.call('UserService', 'getUserState')).users).toEqual({})
  } finally {
    await world.close()
  }
})
