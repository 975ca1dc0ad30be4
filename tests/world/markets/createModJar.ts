import { createJar } from '../jars.ts'

interface FabricMod {
  id: string
  version: string
  name?: string
  depends?: Record<string, string>
}

/** Creates a mod for Fabric for tests, without any code. */
export function createModJar({ id, version, name = id, depends = {} }: FabricMod): Promise<Buffer> {
  return createJar({ 'fabric.mod.json': JSON.stringify({ schemaVersion: 1, id, version, name, depends }) })
}
