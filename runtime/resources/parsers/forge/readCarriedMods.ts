import type { CarriedMod } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../../formats/fileSystem/FileSystem.ts'
import { openFileSystem } from '../../../formats/fileSystem/openFileSystem.ts'
import { createNestedReader } from '../readInside.ts'
import { readForgeModManifest } from './readForgeModManifest.ts'
import { readForgeModToml } from './readForgeModToml.ts'

const FOLDER = 'META-INF/jarjar'
/** Maximum depth of nested jars. Libraries contain further libraries, but a malicious archive can contain itself. */
const MAX_DEPTH = 3

/** Lists the mods in the nested jars of a mod for Forge or NeoForge. Skips jars that cannot be read. */
export async function readCarriedMods(jar: FileSystem): Promise<CarriedMod[]> {
  const mods: CarriedMod[] = []
  const readNested = createNestedReader()

  async function lookInto(outer: FileSystem, depth: number) {
    const names = await outer.listFiles(FOLDER).catch(() => [])
    // Nested jars are read one by one, since each is held in memory meanwhile.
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
