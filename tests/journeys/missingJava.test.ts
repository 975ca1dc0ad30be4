import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { journey } from '../driver/journey.ts'
import { serveJavaRuntimes } from '../world/javaRuntimes.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'

journey('Java is installed when it is missing, and when it has gone; a game that fails with it is explained', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world, ['fail:Out of memory', 'exit:3'])
    await serveJavaRuntimes(world)
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    // The launcher knows a single Java runtime, which does not work. It therefore does not search the machine again.
    const broken = { path: home.path('broken/java'), version: '17.0.1', majorVersion: 17, valid: false }
    await writeFile(join(home.data, 'java.json'), JSON.stringify({ all: [broken] }))
    world.disturb(/\/manifest\.json/, { status: 404 })

    const launcher = await start({ world })
    const page = await launcher.page()
    const getButton = (text: string) => page.locator(`#launch-button[aria-busy=false] ::-p-text(${text})`)
    await getButton('Install').click()
    await launcher.see('does not have this any more')
    world.calm()
    await getButton('Install').click()
    await getButton('Launch').wait()

    const java = join(home.games, 'jre/java-runtime-epsilon/bin/java')
    const { instances } = await launcher.call('InstanceService', 'getSharedInstancesState')
    await launcher.call('InstanceService', 'editInstance', { instancePath: instances[0].path, java })
    await rm(join(home.games, 'jre'), { recursive: true })
    await getButton('Launch').click()
    await launcher.see(java)
    await launcher.click('Switch to 25')
    await launcher.see('Out of memory')
  } finally {
    await world.close()
  }
})
