/*
 * Handles modpacks with an "mmc-pack.json" in their root. Its manifest joins that JSON with the
 * parsed "instance.cfg", and the game's files come from the archive alone.
 */
import { getInstanceConfigFromMmcModpack } from '#shared/modpacks/instanceConfigs'
import type { MMCModpackManifest } from '#shared/modpacks/manifests'
import { parseCFG } from '#shared/modpacks/parseCFG'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { ModpackHandler } from '../ModpackHandler.ts'
import { getPathBelow, readJsonManifest, readManifestText } from './readManifest.ts'
import { registerModpackHandler } from './registerModpackHandler.ts'

export function pluginMmcModpackHandler(app: LauncherApp) {
  const handler: ModpackHandler<MMCModpackManifest> = {
    async readManifest(zip, entries) {
      // Undefined means that the archive has another format, whereas a damaged file throws.
      const json = await readJsonManifest<MMCModpackManifest['json']>(zip, entries, 'mmc-pack.json')
      if (!json) return undefined
      const settings = entries.get('instance.cfg')
      // Without its settings, the modpack can still be installed. Only its name is missing.
      const text = settings ? await readManifestText(zip, settings).catch(() => '') : ''
      return { json, cfg: parseCFG(text) }
    },
    resolveInstanceOptions: getInstanceConfigFromMmcModpack,
    resolveInstanceFiles: async () => [],
    // The game folder may have either name: ".minecraft/mods/a.jar" and "minecraft/mods/a.jar"
    // both become "mods/a.jar". Entries outside both, such as "instance.cfg", give undefined.
    resolveUnpackPath: (_manifest, entry) => getPathBelow(entry, '.minecraft/') ?? getPathBelow(entry, 'minecraft/'),
  }
  return registerModpackHandler(app, 'mmc', handler)
}
