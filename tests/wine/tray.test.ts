import { spawnSync } from 'node:child_process'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'

const [BROWSE_APPS, QUIT] = [2, 7]

journey('the icon in the tray leads to other launcher pages, and ends the launcher', async ({ home, start }) => {
  await home.skipSetup({ locale: 'en' })
  const launcher = await start()
  await launcher.see('Minecraft')
  const choose = (entry: number) => expect.poll(() => spawnSync('chooseInTray', [`${launcher.pid}`, `${entry}`]).status, { message: 'the icon' }).toBe(0)

  await choose(BROWSE_APPS)
  await launcher.page(/browser\.html/)
  await choose(QUIT)
  expect(await launcher.exited()).toBe(0)
})
