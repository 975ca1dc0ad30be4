/*
 * Installs 200 newly generated files into a new instance in each of five rounds, and compares the
 * launcher's time with that of curl. Both load the same files through the proxy of the test
 * internet, first curl and then the launcher.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { Launcher } from '../driver/Launcher.ts'
import { World } from '../world/World.ts'
import { compare, type Measurement } from './Benchmark.ts'
import { measureCurl, offerMany } from './manyFiles.ts'
import { withHome } from './withHome.ts'

const ROUNDS = 5
const COUNT = 200

/** Measures how long the installation of many mods from a market takes. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const world = await World.start()
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await Launcher.start({ home, display, world })
    const times = { install: [] as number[], curl: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      // Each round installs new files, as those that are already on the disk are not downloaded again.
      const offers = offerMany(
        world,
        COUNT,
        [
          [0, 500],
          [0.5, 320_000],
          [1, 5_000_000],
        ],
        (sha1) => `https://cdn.modrinth.com/data/${sha1}`,
      )
      const files = offers.map(({ url, sha1, size }) => ({
        path: `mods/${sha1}.jar`,
        hashes: { sha1 },
        downloads: [url],
        size,
        modrinth: { projectId: sha1, versionId: sha1 },
      }))
      // Each round has its own instance, so the count of files at its end includes none from
      // earlier rounds. Creating it is not part of the measured time.
      const path = await launcher.call('InstanceService', 'createInstance', { name: `Round ${round}`, runtime: { minecraft: '1.20.1' } })
      times.curl.push(await measureCurl(world, home.folder, offers))
      const begin = performance.now()
      await launcher.call('InstanceInstallService', 'installInstanceFiles', { kind: 'market', path, files })
      times.install.push(performance.now() - begin)
      // The clock has already stopped here. A round that leaves out files would look fast, so it
      // ends the benchmark with an error instead.
      if ((await readdir(join(path, 'mods'))).length !== COUNT) throw new Error('Not all files were installed')
    }
    await launcher.kill()
    await world.close()
    return [compare(`installing ${COUNT} mods from a market into an instance`, times.install, 'curl', times.curl, 1.5)]
  })
