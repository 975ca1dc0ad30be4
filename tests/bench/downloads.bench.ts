import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { World, type WorldFile } from '../world/World.ts'
import { compare, type Measurement } from './Benchmark.ts'
import { measureCurl, offerMany } from './manyFiles.ts'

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
      await measure(world, folder, '4,000 small objects and 60 libraries, every digest checked', installation),
      await measure(world, folder, 'one file of 300 MB', [large]),
    ]
  } finally {
    await rm(folder, { recursive: true, force: true })
    await world.close()
  }
}

async function measure(world: World, folder: string, what: string, files: WorldFile[]): Promise<Measurement> {
  const list = join(folder, 'list.json')
  await writeFile(list, JSON.stringify(files))

  const ours: number[] = []
  const curls: number[] = []
  // In turn, so that whatever else the machine does meanwhile burdens both.
  for (let round = 0; round < ROUNDS; round++) {
    const env = { ...process.env, NODE_EXTRA_CA_CERTS: world.certificate }
    const program = [resolve('scripts/run.mjs'), 'tests/bench/downloadFiles.ts', list, join(folder, 'ours'), world.proxy]
    ours.push(Number((await run(process.execPath, program, { env })).stdout))
    await rm(join(folder, 'ours'), { recursive: true })
    curls.push(await measureCurl(world, folder, files))
  }
  return compare(what, ours, 'curl', curls, 1.5)
}
