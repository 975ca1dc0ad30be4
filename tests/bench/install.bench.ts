import { execFile } from 'node:child_process'
import { rm, writeFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { Launcher } from '../driver/Launcher.ts'
import { World, type WorldFile } from '../world/World.ts'
import { compare, type Measurement } from './Benchmark.ts'
import { measureCurl, offerMany } from './manyFiles.ts'
import { withHome } from './withHome.ts'

const ROUNDS = 5
const ID = 'large'

/** How long a page waits for the files of a version, and for the check that they are whole. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const world = await World.start()
    const objects = offerMany(world, 4000, 150_000, (sha1) => `https://resources.download.minecraft.net/${sha1.slice(0, 2)}/${sha1}`)
    const libraries = offerMany(world, 60, 3_000_000, (sha1) => `https://libraries.minecraft.net/${sha1}`)
    const paths = [
      ...objects.map(({ sha1 }) => ({ sha1, path: `assets/objects/${sha1.slice(0, 2)}/${sha1}` })),
      ...libraries.map(({ sha1 }) => ({ sha1, path: `libraries/${sha1}` })),
    ]
    const sums = home.path('sums.txt')
    await writeFile(sums, paths.map(({ sha1, path }) => `${sha1}  ${home.games}/${path}\n`).join(''))

    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await Launcher.start({ home, display, world })
    await launcher.call('InstallService', 'installMinecraft', { id: ID, url: offerVersion(world, objects, libraries) })
    const version = await launcher.call('VersionService', 'resolveLocalVersion', ID)
    const check = async () => {
      const [{ assets }, broken] = await Promise.all([
        launcher.call('DiagnoseService', 'diagnoseAssets', version, true),
        launcher.call('DiagnoseService', 'diagnoseLibraries', version),
      ])
      if (assets.length + broken.length > 0) throw new Error('Not all files were installed')
    }

    const install = () => launcher.call('InstallService', 'installDependencies', ID)
    const sha1sum = () => promisify(execFile)('sha1sum', ['--quiet', '--check', sums])
    const times = { install: [] as number[], curl: [] as number[], check: [] as number[], sha1sum: [] as number[] }
    // In turn, so that whatever else the machine does meanwhile burdens both.
    for (let round = 0; round < ROUNDS; round++) {
      times.curl.push(await measureCurl(world, home.folder, [...objects, ...libraries]))
      times.install.push(await measure(install))
      for (const folder of ['assets', 'libraries']) await rm(`${home.games}/${folder}`, { recursive: true })
    }
    await install()
    for (let round = 0; round < ROUNDS; round++) {
      times.sha1sum.push(await measure(sha1sum))
      times.check.push(await measure(check))
    }
    await launcher.kill()
    await world.close()
    return [
      compare('installing 4,000 assets and 60 libraries from a page', times.install, 'curl', times.curl, 1.5),
      compare('checking the digests of all of them', times.check, 'sha1sum', times.sha1sum, 1),
    ]
  })

function offerVersion(world: World, objects: WorldFile[], libraries: WorldFile[]): string {
  const index = { objects: Object.fromEntries(objects.map(({ sha1, size }) => [sha1, { hash: sha1, size }])) }
  const manifest = {
    id: ID,
    mainClass: 'Main',
    assets: ID,
    assetIndex: { id: ID, ...world.offer('https://piston-meta.mojang.com/index', JSON.stringify(index)) },
    libraries: libraries.map((file) => ({ name: `bench:${file.sha1}:1`, downloads: { artifact: { ...file, path: file.sha1 } } })),
  }
  return world.offer('https://piston-meta.mojang.com/version', JSON.stringify(manifest)).url
}

async function measure(work: () => Promise<unknown>): Promise<number> {
  const begin = performance.now()
  await work()
  return performance.now() - begin
}
