import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { click } from '../driver/versionPickers.ts'

journey("a player brings one of two games over from the game's own launcher", async ({ home, display, start }) => {
  const json = (value: object) => JSON.stringify(value)
  const profiles = { a: { type: 'custom', name: 'Island', lastVersionId: '1.12.2' }, b: { type: 'custom', name: 'Castle', lastVersionId: '1.12.2', gameDir: home.path('castle') } }
  const files = {
    'launcher_profiles.json': json({ profiles }),
    'launcher_accounts.json': 'token',
    'saves/World/level.dat': '',
    'versions/1.12.2/1.12.2.json': json({ id: '1.12.2', mainClass: 'Main', libraries: [] }),
    'versions/1.12.2/1.12.2.jar': '',
  }
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(home.path('.minecraft', name)), { recursive: true })
    writeFileSync(home.path('.minecraft', name), content)
  }
  await home.skipSetup({ locale: 'en' })
  const launcher = await start()
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')

  await click(page, 'button', 'Create Game')
  await click(page, 'button', 'Import from other launcher')
  await launcher.click('Create from vanilla-like Minecraft')
  // The system's dialog proposes the right folder. It takes no key before it has filled its list.
  await display.xdotool('search', '--sync', '--onlyvisible', '--name', 'Import from other launcher', 'windowactivate', '--sync', 'sleep', 1)
  await display.xdotool('key', 'alt+o')
  await launcher.see('Found 2 instances')
  await launcher.click('Castle')
  await click(page, 'button', 'Create')

  await page.waitForSelector('nav [aria-label="Island"]')
  const { instances } = await launcher.call('InstanceService', 'getSharedInstancesState')
  expect(instances.map(({ name }: { name: string }) => name)).toEqual(['Minecraft', 'Island'])
  expect(['saves/World/level.dat', 'launcher_accounts.json'].map((name) => existsSync(join(instances[1].path, name)))).toEqual([true, false])
})
