import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { World, type WorldFile } from '../world/World.ts'
import { type Measurement, median } from './Benchmark.ts'

const ROUNDS = 5
const run = promisify(execFile)

/** How long the files of a game take, beside curl with the same list from the same server. */
export default async function measureDownloads(): Promise<Measurement[]> {
  const world = await World.start()
  const folder = await mkdtemp(join(tmpdir(), 'downloads-'))
  try {
    const installation = [
      ...offerMany(world, 4000, 150_000, (sha1) => `https://resources.download.minecraft.net/${sha1.slice(0, 2)}/${sha1}`),
      ...offerMany(world, 60, 3_000_000, (sha1) => `https://libraries.minecraft.net/${sha1}.jar`),
    ]
    const large = world.offer('https://piston-data.mojang.com/large', randomBytes(300 * 1024 * 1024))
    return [
      await compare(world, folder, '4,000 small objects and 60 libraries', installation, 1.5),
      await compare(world, folder, 'one file of 300 MB', [large], 1.5),
    ]
  } finally {
    await rm(folder, { recursive: true, force: true })
    await world.close()
  }
}

/** Files up to a size, most of them far smaller, as in the game. */
function offerMany(world: World, count: number, largest: number, address: (sha1: string) => string): WorldFile[] {
  return Array.from({ length: count }, (_, index) => world.offer(address, randomBytes(500 + Math.floor((index / count) ** 4 * largest))))
}

async function compare(world: World, folder: string, what: string, files: WorldFile[], most: number): Promise<Measurement> {
  const list = join(folder, 'list.json')
  const config = join(folder, 'curl.txt')
  await writeFile(list, JSON.stringify(files))
  await writeFile(config, files.map(({ url, sha1 }) => `url = "${url}"\noutput = "${join(folder, 'curl', sha1.slice(0, 2), sha1)}"`).join('\n'))

  const ours: number[] = []
  const curls: number[] = []
  // In turn, so that whatever else the machine does meanwhile burdens both.
  for (let round = 0; round < ROUNDS; round++) {
    const env = { ...process.env, NODE_EXTRA_CA_CERTS: world.certificate }
    const program = [resolve('scripts/run.mjs'), 'tests/bench/downloadFiles.ts', list, join(folder, 'ours'), world.proxy]
    ours.push(Number((await run(process.execPath, program, { env })).stdout))
    await rm(join(folder, 'ours'), { recursive: true })

    const begin = performance.now()
    await run('curl', ['--silent', '--parallel', '--create-dirs', '--proxy', world.proxy, '--cacert', world.certificate, '--config', config])
    curls.push(performance.now() - begin)
    await rm(join(folder, 'curl'), { recursive: true })
  }
  const ratio = median(ours) / median(curls)
  return {
    what,
    ours: `${Math.round(median(ours))} ms`,
    beside: `${Math.round(median(curls))} ms with curl (${ratio.toFixed(2)} times)`,
    goal: `at most ${most} times, with every digest checked`,
    isMet: ratio <= most,
  }
}
