import type { CarriedMod } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../../formats/fileSystem/FileSystem.ts'
import { openFileSystem } from '../../../formats/fileSystem/openFileSystem.ts'
import { createNestedReader } from '../readInside.ts'
import { readForgeModManifest } from './readForgeModManifest.ts'
import { readForgeModToml } from './readForgeModToml.ts'

const FOLDER = 'META-INF/jarjar'
/** Libraries carry libraries. But an archive can be made to hold itself. */
const MAX_DEPTH = 3

/** The mods that a jar for Forge or NeoForge brings along in jars of their own. What cannot be read there is passed over. */
export async function readCarriedMods(jar: FileSystem): Promise<CarriedMod[]> {
  const mods: CarriedMod[] = []
  const readNested = createNestedReader()

  async function lookInto(outer: FileSystem, depth: number) {
    const names = await outer.listFiles(FOLDER).catch(() => [])
    // Each is held in memory while it is read, so they come one after the other.
    for (const name of names.filter((each) => each.endsWith('.jar'))) {
      const inner = await readNested(outer, `${FOLDER}/${name}`)
        .then(openFileSystem)
        .catch(() => undefined)
      if (!inner) continue
      mods.push(...(await readMods(inner).catch(() => [])))
      if (depth < MAX_DEPTH) await lookInto(inner, depth + 1)
      inner.close()
    }
  }
  await lookInto(jar, 1)
  return mods
}

async function readMods(files: FileSystem): Promise<CarriedMod[]> {
  const manifest: Record<string, string> = {}
  await readForgeModManifest(files, manifest).catch(() => {})
  const entries = [...(await readForgeModToml(files, manifest)), ...(await readForgeModToml(files, manifest, 'neoforge.mods.toml'))]
  return entries.flatMap(({ modid, provides, version = '' }) => [modid, provides].flat().map((id) => ({ modid: id, version })))
}
