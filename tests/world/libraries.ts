import { buffer } from 'node:stream/consumers'
import { ZipFile } from 'yazl'
import type { World } from './World.ts'

/** Creates a stand-in for a library: a jar that contains only its own name. */
async function createSmallJar(name: string): Promise<Buffer> {
  const zip = new ZipFile()
  zip.addBuffer(Buffer.from(name), 'name.txt', { mtime: new Date(0) })
  zip.end()
  return buffer(zip.outputStream)
}

/** Serves a library in a Maven repository of the test internet, and returns its entry for a version's JSON file. */
export async function offerLibrary(world: World, name: string, repository = 'https://libraries.minecraft.net/', content?: Buffer) {
  const [group, artifact, version, classifier] = name.split(':')
  const file = [artifact, version, classifier].filter(Boolean).join('-')
  const path = `${group.replaceAll('.', '/')}/${artifact}/${version}/${file}.jar`
  return { path, ...world.offer(repository + path, content ?? (await createSmallJar(name))) }
}
