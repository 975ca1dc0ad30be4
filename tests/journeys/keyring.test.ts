/*
 * Signs in once with a working keyring, then starts the launcher without a keyring, with a locked
 * one, and at last with a working one again. All starts share one home, so the account in
 * `user.json` carries over and must get through both failures without being marked as invalidated.
 */
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { startKeyring } from '../driver/keyring.ts'
import { serveMicrosoft } from '../world/microsoft.ts'
import { World } from '../world/World.ts'

journey('a player is told of a keyring that is missing or locked, and is still signed in once it is back', async ({ home, start }) => {
  const world = await World.start()
  const account = serveMicrosoft(world)
  account.hasEnteredCode = true
  await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true })
  const startWith = (keyring: object) => start({ world, env: { MICROSOFT_CLIENT_ID: 'launcher-id', ...keyring } })
  const getUser = async () => Object.values<any>((await home.readJson('user.json')).users)[0]
  try {
    const first = await startWith(await startKeyring(home))
    await first.click('Log in')
    await first.fill('Microsoft Account', account.username)
    await first.click('Sign in with a device code')
    await first.see('Token Valid Until')
    expect(await first.quit()).toBe(0)

    // Emptied, so that the one token expected at the end must have been issued after the first
    // start.
    account.gameTokens.clear()
    // The empty object stands for no keyring at all, the second entry for a locked one.
    for (const keyring of [{}, await startKeyring(home, true)]) {
      const launcher = await startWith(keyring)
      await launcher.see('keyring is missing or locked')
      expect(await launcher.quit()).toBe(0)
      expect(await getUser()).toMatchObject({ invalidated: false, expiredAt: 0, username: account.username })
    }

    const last = await startWith(await startKeyring(home))
    await expect.poll(() => account.gameTokens.size).toBe(1)
    await last.click('Alex')
    await last.see('Token Valid Until')
    expect(await last.quit()).toBe(0)
  } finally {
    await world.close()
  }
})
