/*
 * Creates one game for each difficult name and takes all of them through the same life: adding
 * files, launching, exporting, duplicating and deleting. The paths returned on creation identify
 * the games in every later step, as a folder may be named differently from its game. Output of the
 * games reaches the test through a function exposed to the page, sorted by process. At the end
 * only the folder of the game Minecraft may be left.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, vi } from 'vitest'
import { journey } from '../driver/journey.ts'
import { createArchive, createFabricMod } from '../support/createArchive.ts'
import { findProgram } from '../support/findProgram.ts'
import { readGameReport } from '../world/game/buildGame.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'

/**
 * The last name has 120 characters, which are 360 bytes in UTF-8. Common file systems allow only
 * 255 bytes or characters for one name, so the launcher cannot simply use each name as a folder.
 */
const NAMES = [...['✨ Sky', 'Мир', 'żółw', 'Wow!', 'aux.txt', 'COM1', '.Sky.', '100% & more; $HOME ^x'], ...['What? "No": a/b\\c|<d>*', '世界'.repeat(60)]]

/** The smallest valid `level.dat`, the file that makes a folder a world. */
const LEVEL = gzipSync(Uint8Array.from([10, 0, 0, 10, 0, 4, ...Buffer.from('Data'), 0, 0]))

journey('a game may have any name', async ({ home, start }) => {
  const world = await World.start()
  try {
    const { versions } = await serveMinecraft(world)
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await start({ world })
    await launcher.call(
      'InstallService',
      'installMinecraft',
      versions.find(({ id }) => id === '1.20.1'),
    )
    await launcher.call('InstallService', 'installDependencies', '1.20.1')
    // The keys are also the names of the folders inside a game. The check of the duplicate below
    // relies on that.
    const files = { mods: home.path('bees.jar'), resourcepacks: home.path('Calm.zip'), saves: home.path('Island.zip') }
    writeFileSync(files.mods, await createFabricMod('bees'))
    writeFileSync(files.resourcepacks, await createArchive({ 'pack.mcmeta': { pack: { pack_format: 15, description: '' } } }))
    writeFileSync(files.saves, await createArchive({ 'level.dat': LEVEL }))

    const paths: string[] = []
    for (const name of NAMES) {
      const path = await launcher.call('InstanceService', 'createInstance', { name, runtime: { minecraft: '1.20.1' } })
      await launcher.call('InstanceModsService', 'install', { path, files: [files.mods] })
      await launcher.call('InstanceResourcePacksService', 'install', { path, files: [files.resourcepacks] })
      await launcher.call('InstanceSavesService', 'importSave', { instancePath: path, path: files.saves })
      paths.push(path)
    }
    const { all } = await launcher.call('InstanceService', 'getSharedInstancesState')
    // The names have to come back unchanged and in order, whatever folders the launcher chose for
    // them.
    expect(paths.map((path) => all[path].name)).toEqual(NAMES)
    // Java cannot load jars from a folder whose name ends with "!".
    expect(paths.filter((path) => path.endsWith('!'))).toEqual([])

    const output: Record<number, string> = {}
    const page = await launcher.page()
    // The function has to exist in the page before the listeners below are attached, as they pass
    // it on by value.
    await page.exposeFunction('hearGame', ({ pid, stdout = '', stderr = '' }: { pid: number; stdout?: string; stderr?: string }) => {
      output[pid] = (output[pid] ?? '') + stdout + stderr
    })
    await page.evaluate(() => {
      const games = (window as any).serviceChannels.open('LaunchService')
      for (const name of ['minecraft-stdout', 'minecraft-stderr']) games.on(name, (window as any).hearGame)
    })
    for (const path of paths) {
      const pid = await launcher.call('LaunchService', 'launch', { version: '1.20.1', gameDirectory: path, java: findProgram('java'), vmOptions: [] })
      // Until the game has written something, its path stands in for the output, as a text without
      // a report. The wait tries again whenever reading throws.
      const report = await vi.waitFor(() => readGameReport(output[pid] ?? path), 60_000)
      // The game may receive a relative folder. Resolving "." against the path gives the path
      // itself, and an absolute folder stays as it is.
      const folder = report.arguments[report.arguments.indexOf('--gameDir') + 1]!
      expect([resolve(path, folder), report.nativeLibrary]).toEqual([path, 'loaded'])
    }

    for (const path of paths) {
      const archive = home.path(`${basename(path)}.zip`)
      const manifest = await launcher.call('InstanceManifestService', 'getInstanceManifest', { path })
      const listed = manifest.files.map((file: { path: string }) => file.path)
      await launcher.call('InstanceIOService', 'exportInstance', { src: path, destinationPath: archive, version: '1.20.1', files: listed })
      // A zip archive stores the names of its entries uncompressed, so a search through the raw
      // bytes finds them.
      expect(readFileSync(archive).includes('saves/Island/level.dat')).toBe(true)
      const copy = await launcher.call('InstanceService', 'duplicateInstance', path)
      // Mods and resource packs keep their file names, but a world is unpacked: Island.zip has to
      // be found as saves/Island, and bees.jar as mods/bees.jar.
      for (const [folder, file] of Object.entries(files)) expect(existsSync(join(copy, folder, basename(file, folder === 'saves' ? '.zip' : '')))).toBe(true)
      // Deleting the game and its copy in each round is what lets the last check expect a nearly
      // empty folder.
      for (const each of [path, copy]) await launcher.call('InstanceService', 'deleteInstance', each)
    }
    expect(readdirSync(join(home.games, 'instances'))).toEqual(['Minecraft'])
  } finally {
    await world.close()
  }
})
