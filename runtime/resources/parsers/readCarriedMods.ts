import type { CarryingMetadata } from '#shared/resources/modMetadata'
import { getQuiltModId, listQuiltIds } from '#shared/resources/quiltMods'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { openFileSystem } from '../../formats/fileSystem/openFileSystem.ts'
import { readForgeModManifest } from './forge/readForgeModManifest.ts'
import { readForgeModToml } from './forge/readForgeModToml.ts'
import { createNestedReader, readLooseJson } from './readInside.ts'

type Carried = Required<CarryingMetadata>

/** Maximum depth of nested jars. Libraries contain further libraries, but a malicious archive can contain itself. */
const MAX_DEPTH = 3

/** Lists the mods in the nested jars of a mod, and what these need. Skips jars that cannot be read. */
export async function readCarriedMods(jar: FileSystem): Promise<Carried> {
  const found: Carried[] = []
  const readNested = createNestedReader()

  async function lookInto(outer: FileSystem, depth: number) {
    const paths: string[] = []
    await outer.walkFiles('', (path) => void (path.endsWith('.jar') && paths.push(path)))
    // Nested jars are read one by one, since each is held in memory meanwhile.
    for (const path of paths) {
      const inner = await readNested(outer, path)
        .then(openFileSystem)
        .catch(() => undefined)
      if (!inner) continue
      for (const read of [readTomlMods, readJsonMod]) await read(inner).then(found.push.bind(found), () => {})
      if (depth < MAX_DEPTH) await lookInto(inner, depth + 1)
      inner.close()
    }
  }
  await lookInto(jar, 1)
  return {
    carriedMods: found.flatMap(({ carriedMods }) => carriedMods),
    carriedNeeds: [...new Set(found.flatMap(({ carriedNeeds }) => carriedNeeds))],
  }
}

/** Reads the lists of mods for Forge and NeoForge. */
async function readTomlMods(files: FileSystem): Promise<Carried> {
  const manifest: Record<string, string> = {}
  await readForgeModManifest(files, manifest).catch(() => {})
  const mods = [...(await readForgeModToml(files, manifest)), ...(await readForgeModToml(files, manifest, 'neoforge.mods.toml'))]
  const needs = mods.flatMap(({ dependencies }) => dependencies).filter(({ type = 'required' }) => /^required$/i.test(type))
  return {
    carriedMods: mods.flatMap(({ modid, provides, version = '' }) => [modid, provides].flat().map((id) => ({ modid: id, version }))),
    carriedNeeds: needs.map(({ modId }) => modId),
  }
}

/** Reads the metadata for Quilt, or else for Fabric, whose mods Quilt also loads. */
async function readJsonMod(files: FileSystem): Promise<Carried> {
  const { quilt_loader: quilt } = await readLooseJson(files, 'quilt.mod.json').catch(() => ({}))
  if (quilt) return { carriedMods: listQuiltIds(quilt), carriedNeeds: [quilt.depends ?? []].flat(2).map((need) => getQuiltModId(need.id ?? need)) }
  const fabric = await readLooseJson(files, 'fabric.mod.json')
  return { carriedMods: listQuiltIds(fabric), carriedNeeds: Object.keys(fabric.depends ?? {}) }
}
