import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { serveJavaRuntimes } from '../world/javaRuntimes.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'

async function openWorld(home: Home) {
  const world = await World.start()
  await serveMinecraft(world)
  await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
  return world
}

/** Makes the launcher believe that it has looked for Java, and found only one that does not work. */
async function hideJava(home: Home) {
  const java = { path: home.path('broken/java'), version: '17.0.1', majorVersion: 17, valid: false }
  await writeFile(join(home.data, 'java.json'), JSON.stringify({ all: [java] }))
}

/** Changes the first instance. */
async function edit(launcher: Launcher, changes: object) {
  await launcher.see('Minecraft Versions 1.20.1')
  const { instances } = await launcher.call('InstanceService', 'getSharedInstancesState')
  await launcher.call('InstanceService', 'editInstance', { instancePath: instances[0].path, ...changes })
}

/** The button that starts the game, once it says this and means it. */
async function button(launcher: Launcher, text: string) {
  return (await launcher.page()).locator(`#launch-button[aria-busy=false] ::-p-text(${text})`)
}
const press = async (launcher: Launcher, text: string) => (await button(launcher, text)).click()

/** What the game will do. */
const acts = (...acts: string[]) => ({ mcOptions: acts.flatMap((act) => ['--act', act]) })

journey('one button installs the game, starts it and ends it', async ({ home, start }) => {
  const world = await openWorld(home)
  try {
    const launcher = await start({ world })
    // The window of the log opens while the game runs.
    const greetings = Array.from({ length: 60 }, () => ['wait:500', 'print:Hello']).flat()
    await edit(launcher, acts('ready', ...greetings))
    await press(launcher, 'Install')
    await press(launcher, 'Launch')
    const log = await launcher.page(/logger\.html/)
    await log.locator('::-p-text(Hello)').wait()

    await press(launcher, 'Stop')
    await launcher.click('Yes')

    // Nothing is in the way of the next launch: a game that was stopped has not crashed.
    await edit(launcher, acts('fail:Out of memory', 'exit:3'))
    await press(launcher, 'Launch')
    await launcher.see('Out of memory')
  } finally {
    await world.close()
  }
})

journey('Java is installed when it is missing, and again when it has gone from the disk', async ({ home, start }) => {
  const world = await openWorld(home)
  try {
    await serveJavaRuntimes(world)
    await hideJava(home)
    world.disturb(/java/, { status: 403 })
    const launcher = await start({ world })
    await edit(launcher, acts('ready', 'hang'))
    await press(launcher, 'Install')
    await launcher.see('404 Not Found')
    world.calm()
    await press(launcher, 'Install')
    await (await button(launcher, 'Launch')).wait()

    await rm(join(home.games, 'jre'), { recursive: true })
    const java = join(home.games, 'jre/java-runtime-gamma/bin/java')
    await edit(launcher, { java })
    await press(launcher, 'Launch')
    await launcher.see(java)
    await launcher.click('Switch to 17')
    await (await button(launcher, 'Stop')).wait()
  } finally {
    await world.close()
  }
})
