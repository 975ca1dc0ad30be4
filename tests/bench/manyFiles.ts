import { execFile } from 'node:child_process'
import { randomFillSync } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { World, WorldFile } from '../world/World.ts'

/** Distribution of file sizes: each entry has a size in bytes, and the share of files that are smaller. */
export type Sizes = [share: number, size: number][]

/** Serves files in the test internet, each at a URL that contains its digest. */
export function offerMany(world: World, count: number, sizes: Sizes, address: (sha1: string) => string): WorldFile[] {
  return Array.from({ length: count }, (_, index) => {
    // Varies the sizes, so that large and small files alternate.
    const share = (index * 0.618034) % 1
    const next = sizes.findIndex(([upTo]) => upTo >= share && upTo > 0)
    const [[from, smallest], [to, largest]] = [sizes[next - 1]!, sizes[next]!]
    const content = Buffer.alloc(Math.round(smallest + ((largest - smallest) * (share - from)) / (to - from)))
    // The files begin with random bytes, so that each has its own digest.
    randomFillSync(content, 0, Math.min(content.length, 64))
    return world.offer(address, content)
  })
}

/** Downloads all files in parallel with curl, for comparison with the launcher. Returns the duration in ms. */
export async function measureCurl(world: World, folder: string, files: WorldFile[]): Promise<number> {
  const config = join(folder, 'curl.txt')
  await writeFile(config, files.map(({ url, sha1 }) => `url = "${url}"\noutput = "${join(folder, 'curl', sha1.slice(0, 2), sha1)}"`).join('\n'))
  const trust = ['--proxy', world.proxy, '--cacert', world.certificate]
  const begin = performance.now()
  await promisify(execFile)('curl', ['--silent', '--parallel', '--create-dirs', ...trust, '--config', config])
  const duration = performance.now() - begin
  await rm(join(folder, 'curl'), { recursive: true })
  return duration
}
