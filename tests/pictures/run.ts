import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { startDisplay } from '../driver/display.ts'
import { Home } from '../driver/Home.ts'
import { Launcher } from '../driver/Launcher.ts'
import { World } from '../world/World.ts'
import { scenes } from './scenes.ts'

// npm run pictures          takes every picture of the documentation anew
// npm run pictures -- home  takes those whose name begins so
// LOCALE=de npm run pictures  takes them in German, into a folder of their own that git ignores

const { LOCALE: locale = 'en' } = process.env
const FOLDER = join(import.meta.dirname, locale === 'en' ? '../../docs/pictures' : `../../dist/pictures/${locale}`)
await mkdir(FOLDER, { recursive: true })

const wanted = process.argv.slice(3)
const display = await startDisplay('1400x900')
for (const { name, prepare, show } of scenes) {
  if (wanted.length > 0 && !wanted.some((start) => name.startsWith(start))) continue
  const world = await World.start()
  const home = await Home.create()
  try {
    await home.skipSetup({ locale, theme: 'dark', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    await prepare(world, home)
    const launcher = await Launcher.start({ home, display: display.name, world })
    const page = await launcher.page()
    await page.setViewport({ width: 1100, height: 720 })
    await show(launcher, page)
    // What glides to its place or fades in would be caught half-way.
    await page.waitForFunction(() => document.getAnimations().every(({ playState }) => playState !== 'running'))
    await page.screenshot({ path: join(FOLDER, `${name}.png`) })
    console.log(join(FOLDER, `${name}.png`))
    await launcher.quit()
  } finally {
    await home.remove()
    await world.close()
  }
}
await display.close()
process.exit()
