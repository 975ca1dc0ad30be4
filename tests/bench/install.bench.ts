import { execFile } from 'node:child_process'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { Launcher } from '../driver/Launcher.ts'
import { World, type WorldFile } from '../world/World.ts'
import { compare, type Measurement } from './Benchmark.ts'
import { measureCurl, offerMany, type Sizes } from './manyFiles.ts'
import { withHome } from './withHome.ts'

const ROUNDS = 5
const ID = 'large'

// File sizes as in version 1.20.1: most assets are small, and a few music files make up half of the bytes.
const ASSET_SIZES: Sizes = [
  [0, 100],
  [0.05, 5_600],
  [0.5, 19_700],
  [0.85, 57_000],
  [0.95, 506_000],
  [0.98, 824_000],
  [0.99, 2_780_000],
  [0.995, 11_000_000],
  [1, 18_200_000],
]
const LIBRARY_SIZES: Sizes = [
  [0, 1_000],
  [0.5, 167_000],
  [0.8, 690_000],
  [0.95, 1_870_000],
  [1, 23_400_000],
]

/** Measures the first installation of a game version, and the check of all its files. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const world = await World.start()
    const assets = offerMany(world, 3566, ASSET_SIZES, (sha1) => `https://resources.download.minecraft.net/${sha1.slice(0, 2)}/${sha1}`)
    const libraries = offerMany(world, 52, LIBRARY_SIZES, (sha1) => `https://libraries.minecraft.net/${sha1}`)
    const { version, others } = offerVersion(world, assets, libraries)
    const all = [...assets, ...libraries, ...others]
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })

    const times = { install: [] as number[], curl: [] as number[], check: [] as number[], sha1sum: [] as number[] }
    async function startAndInstall() {
      const launcher = await Launcher.start({ home, display, world })
      const page = await launcher.page()
      await page.locator('#launch-button[aria-busy=false]').wait()
      times.install.push(
        // The page calls the same method for a game without loaders.
        await measure(() => launcher.call('InstallService', 'installGame', { id: ID, url: version.url })),
      )
      return launcher
    }

    // The launcher and curl take turns, so that other load on the machine affects both.
    for (let round = 1; round < ROUNDS; round++) {
      times.curl.push(await measureCurl(world, home.folder, all))
      await (await startAndInstall()).quit()
      for (const folder of ['assets', 'libraries', 'versions']) await rm(join(home.games, folder), { recursive: true })
    }
    times.curl.push(await measureCurl(world, home.folder, all))
    const launcher = await startAndInstall()

    const paths = [
      ...assets.map(({ sha1 }) => ({ sha1, path: `assets/objects/${sha1.slice(0, 2)}/${sha1}` })),
      ...libraries.map(({ sha1 }) => ({ sha1, path: `libraries/${sha1}` })),
    ]
    const sums = home.path('sums.txt')
    await writeFile(sums, paths.map(({ sha1, path }) => `${sha1}  ${home.games}/${path}\n`).join(''))
    const resolved = await launcher.call('VersionService', 'resolveLocalVersion', ID)
    const check = async () => {
      const [{ assets }, broken] = await Promise.all([
        launcher.call('DiagnoseService', 'diagnoseAssets', resolved, true),
        launcher.call('DiagnoseService', 'diagnoseLibraries', resolved),
      ])
      if (assets.length + broken.length > 0) throw new Error('Not all files were installed')
    }
    for (let round = 0; round < ROUNDS; round++) {
      times.sha1sum.push(await measure(() => promisify(execFile)('sha1sum', ['--quiet', '--check', sums])))
      times.check.push(await measure(check))
    }
    await launcher.kill()
    await world.close()
    return [
      compare('the first install of a launcher that was just started', times.install, 'curl', times.curl, 1),
      compare('checking the digests of all of its files', times.check, 'sha1sum', times.sha1sum, 1),
    ]
  })

function offerVersion(world: World, assets: WorldFile[], libraries: WorldFile[]) {
  const index = { objects: Object.fromEntries(assets.map(({ sha1, size }) => [sha1, { hash: sha1, size }])) }
  const assetIndex = world.offer('https://piston-meta.mojang.com/index', JSON.stringify(index))
  const client = world.offer('https://piston-data.mojang.com/client.jar', Buffer.alloc(23_000_000))
  const configuration = world.offer('https://piston-data.mojang.com/client-1.12.xml', '<Configuration status="WARN"/>')
  const manifest = {
    id: ID,
    mainClass: 'Main',
    assets: ID,
    assetIndex: { id: ID, ...assetIndex },
    downloads: { client },
    logging: { client: { argument: '${path}', type: 'log4j2-xml', file: { id: 'client-1.12.xml', ...configuration } } },
    libraries: libraries.map((file) => ({ name: `bench:${file.sha1}:1`, downloads: { artifact: { ...file, path: file.sha1 } } })),
  }
  const version = world.offer('https://piston-meta.mojang.com/version', JSON.stringify(manifest))
  return { version, others: [version, assetIndex, client, configuration] }
}

async function measure(work: () => Promise<unknown>): Promise<number> {
  const begin = performance.now()
  await work()
  return performance.now() - begin
}
