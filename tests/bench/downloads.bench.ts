import { fork } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { World } from '../world/World.ts'
import { compare, type Measurement } from './Benchmark.ts'
import { measureCurl } from './manyFiles.ts'

const ROUNDS = 9

/** Compares the download of a large file with curl's. */
export default async function measureDownload(): Promise<Measurement[]> {
  const world = await World.start()
  const folder = await mkdtemp(join(tmpdir(), 'download-'))
  const file = world.offer('https://piston-data.mojang.com/large', randomBytes(300 * 1024 * 1024))
  const destination = join(folder, 'ours')
  const program = fork('scripts/run.mjs', ['tests/bench/downloadFile.ts', file.url, file.sha1, destination, world.proxy], {
    env: { ...process.env, NODE_EXTRA_CA_CERTS: world.certificate },
  })
  await once(program, 'message')

  const ours: number[] = []
  const curls: number[] = []
  // The launcher and curl take turns, so that other load on the machine affects both.
  for (let round = 0; round < ROUNDS; round++) {
    program.send('download')
    const [duration] = await once(program, 'message')
    ours.push(duration)
    await rm(destination)
    curls.push(await measureCurl(world, folder, [file]))
  }
  program.kill()
  await rm(folder, { recursive: true, force: true })
  await world.close()
  return [compare('one file of 300 MB, its digest checked', ours, 'curl', curls, 1.5)]
}
