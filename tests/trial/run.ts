// Opens the built program on your screen, with a temporary home folder and the test internet. Your own files are not touched.
// npm run trial            with some games, mods, worlds and accounts
// npm run trial -- ready   without games
// npm run trial -- empty   with the setup of the first start

import { Home } from '../driver/Home.ts'
import { Launcher } from '../driver/Launcher.ts'
import { furnishGames, furnishHome, furnishWorld, SERVICES } from '../pictures/furnish.ts'
import { World } from '../world/World.ts'

const kind = process.argv[3] ?? 'lived'
const display = process.env.DISPLAY
if (!display) throw new Error('There is no screen for the window. "xvfb-run npm run trial" makes one that nobody sees.')

const world = await World.start()
const home = await Home.create()
try {
  const services = await furnishWorld(world)
  const settings = { httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' }
  if (kind === 'empty') await home.configure(settings)
  else if (kind === 'ready') await home.skipSetup(settings)
  else await furnishHome(home, settings)
  const launcher = await Launcher.start({ home, display, world, env: SERVICES })
  process.on('SIGINT', () => launcher.quit())
  console.log(`The home is ${home.folder}`)
  if (kind === 'lived') await furnishGames(launcher, services)
  await launcher.exited()
} finally {
  await home.remove()
  await world.close()
}
process.exit()
