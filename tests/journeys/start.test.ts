/*
 * Changes the language through the page's copy of the settings, quits, and checks that the new
 * value is in the settings file and in a second launcher's state.
 */
import { expect } from 'vitest'
import { journey } from '#tests/driver/journey'

journey('settings survive a restart', async ({ home, start }) => {
  await home.skipSetup({ locale: 'en' })
  const launcher = await start()
  const page = await launcher.page()
  await page.evaluate(async () => (await (window as any).serviceChannels.open('BaseService').call('getSettings')).localeSet('de'))
  await launcher.quit()
  expect(await home.readJson('setting.json')).toMatchObject({ locale: 'de' })
  expect(await (await start()).call('BaseService', 'getSettings')).toMatchObject({ locale: 'de' })
})
