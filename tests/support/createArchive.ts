import { buffer } from 'node:stream/consumers'
import { ZipFile } from 'yazl'

/** Creates a zip archive from the content of its files, by path. Objects are written as JSON. */
export function createArchive(files: Record<string, string | Uint8Array | object>): Promise<Buffer> {
  const archive = new ZipFile()
  for (const [name, content] of Object.entries(files)) {
    const isBytes = typeof content === 'string' || content instanceof Uint8Array
    archive.addBuffer(Buffer.from(isBytes ? content : JSON.stringify(content)), name)
  }
  archive.end()
  return buffer(archive.outputStream as NodeJS.ReadableStream)
}

/** Creates a mod for Fabric with only an id and a version. */
export const createFabricMod = (id: string, version = '1.0.0') => createArchive({ 'fabric.mod.json': { id, version, name: id } })
