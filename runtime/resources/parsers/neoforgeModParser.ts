/*
 * Reads `neoforge.mods.toml` with the readers for Forge and adds the mods carried in nested jars.
 * The manifest comes first, since the version of a mod may have to be looked up in it.
 */
import { readForgeModManifest } from './forge/readForgeModManifest.ts'
import { readForgeModToml } from './forge/readForgeModToml.ts'
import { readCarriedMods } from './readCarriedMods.ts'
import { readIconFile } from './readIcon.ts'
import type { ResourceTypeParser } from './ResourceTypeParser.ts'

export const neoforgeModParser: ResourceTypeParser<'neoforge'> = {
  type: 'neoforge',
  domain: 'mods',
  ext: '.jar',
  async parseMetadata(files) {
    const manifest: Record<string, string> = {}
    // The manifest only provides the version, so errors in it are ignored.
    await readForgeModManifest(files, manifest).catch(() => {})
    // The first entry stands for the jar and gives its name, icon and URI; the others become its
    // children.
    const [mod, ...children] = await readForgeModToml(files, manifest, 'neoforge.mods.toml')
    // Without an entry, parsing fails; no metadata is derived from the file name.
    if (!mod) throw new Error()
    return { ...mod, children, ...(await readCarriedMods(files)) }
  },
  parseIcon: ({ logoFile }, files) => readIconFile(files, logoFile),
  getSuggestedName: ({ displayName, modid, version }) => [displayName || modid, ...(version ? [version] : [])].join('-'),
  getUri: ({ modid, version }) => [`neoforge:${modid}:${version}`],
}
