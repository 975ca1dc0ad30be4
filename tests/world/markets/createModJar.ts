import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

export interface FabricMod {
  id: string
  version: string
  name?: string
  depends?: Record<string, string>
}

/** A mod for Fabric that does nothing. */
export async function createModJar({ id, version, name = id, depends = {} }: FabricMod): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'mod-'))
  try {
    await writeFile(join(folder, 'fabric.mod.json'), JSON.stringify({ schemaVersion: 1, id, version, name, depends }))
    await promisify(execFile)('jar', ['--create', '--file', 'mod.jar', 'fabric.mod.json'], { cwd: folder })
    return await readFile(join(folder, 'mod.jar'))
  } finally {
    await rm(folder, { recursive: true })
  }
}
