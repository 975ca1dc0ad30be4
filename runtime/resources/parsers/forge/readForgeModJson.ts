/*
 * Finds the list of mods at the root of a jar, brings its formats into one shape and fills the
 * gaps in each entry. A failure in any step gives an empty list, so callers cannot tell a broken
 * file from a missing one.
 */
import type { McmodInfoEntry } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../../formats/fileSystem/FileSystem.ts'
import { readLooseJson } from '../readInside.ts'

/**
 * The keys here also decide which fields an entry keeps. The arrays are shared by all entries that
 * lack their own, so they must not be changed in place.
 */
const emptyEntry: McmodInfoEntry = {
  modid: '',
  name: '',
  description: '',
  version: '',
  mcversion: '',
  url: '',
  updateUrl: '',
  updateJSON: '',
  authorList: [],
  credits: '',
  logoFile: '',
  screenshots: [],
  parent: '',
  useDependencyInformation: false,
  requiredMods: [],
  dependencies: [],
  dependants: [],
}

/** Reads `mcmod.info`, the list of mods in older jars. An invalid list counts as empty. */
export async function readForgeModJson(files: FileSystem): Promise<McmodInfoEntry[]> {
  try {
    const name = await findFile(files)
    return name ? listMods(await readLooseJson(files, name)).map(complete) : []
  } catch {
    return []
  }
}

async function findFile(files: FileSystem): Promise<string | undefined> {
  const names = await files.listFiles('')
  // The order of these names decides, not the order in the jar.
  const usual = ['mcmod.info', 'cccmod.info', 'neimod.info'].find((name) => names.includes(name))
  return usual ?? names.find((name) => name.endsWith('.info'))
}

/** Returns the mods in `mcmod.info`, which has had several formats. */
function listMods(content: any): Partial<McmodInfoEntry>[] {
  if (Array.isArray(content)) return content
  if (Array.isArray(content?.modList)) return content.modList
  return content?.modid ? [content] : []
}

function complete(entry: Partial<McmodInfoEntry>): McmodInfoEntry {
  // Only null and missing values are replaced; an empty text or `false` stays.
  const known = Object.entries(emptyEntry).map(([name, value]) => [name, entry[name as keyof McmodInfoEntry] ?? value])
  return Object.fromEntries(known)
}
