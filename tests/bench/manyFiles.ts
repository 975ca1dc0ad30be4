import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { World, WorldFile } from '../world/World.ts'

/** Files up to a size, most of them far smaller, as in the game. */
export function offerMany(world: World, count: number, largest: number, address: (sha1: string) => string): WorldFile[] {
  return Array.from({ length: count }, (_, index) => world.offer(address, randomBytes(500 + Math.floor((index / count) ** 4 * largest))))
}

/** Has curl fetch all files at once, and gives the milliseconds that it takes. */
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
