import { createJar } from '../jars.ts'

interface FabricMod {
  id: string
  version: string
  name?: string
  depends?: Record<string, string>
}

/** A mod for Fabric that does nothing. */
export function createModJar({ id, version, name = id, depends = {} }: FabricMod): Promise<Buffer> {
  return createJar({ 'fabric.mod.json': JSON.stringify({ schemaVersion: 1, id, version, name, depends }) })
}
