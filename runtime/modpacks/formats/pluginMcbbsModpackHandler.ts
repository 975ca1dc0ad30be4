/*
 * Handles modpacks with an "mcbbs.packmeta" in their root. Listed files that come from CurseForge
 * go through the same lookup as those of CurseForge's own modpacks, while entries below
 * "overrides/" are unpacked from the archive.
 */
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { getInstanceConfigFromMcbbsModpack } from '#shared/modpacks/instanceConfigs'
import type { McbbsAddonFile, McbbsCurseforgeFile, McbbsModpackManifest } from '#shared/modpacks/manifests'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { ModpackHandler } from '../ModpackHandler.ts'
import { resolveCurseforgeFiles } from './curseforgeFiles.ts'
import { getPathBelow, readJsonManifest } from './readManifest.ts'
import { registerModpackHandler } from './registerModpackHandler.ts'

/**
 * The id must be a number, and the type must be missing, empty or "curse", unless the entry has
 * `hashes`. So `{ fileID: 5, type: 'addon' }` is left out, but passes once it has `hashes`. `in`
 * throws for anything but an object, which `readJsonManifest` has ruled out by then.
 */
const isFromCurseforge = (file: McbbsCurseforgeFile | McbbsAddonFile): file is McbbsCurseforgeFile =>
  'fileID' in file && typeof file.fileID === 'number' && (!file.type || file.type === 'curse' || 'hashes' in file)

export function pluginMcbbsModpackHandler(app: LauncherApp) {
  const handler: ModpackHandler<McbbsModpackManifest> = {
    readManifest: (zip, entries) => readJsonManifest(zip, entries, 'mcbbs.packmeta'),
    resolveInstanceOptions: getInstanceConfigFromMcbbsModpack,

    async resolveInstanceFiles({ files = [] }) {
      const listed = files.filter(isFromCurseforge)
      if (listed.length === 0) return []
      return resolveCurseforgeFiles(await app.registry.get(CurseforgeV1Client), listed, app.getLogger('McbbsModpack'))
    },

    resolveUnpackPath: (_manifest, entry) => getPathBelow(entry, 'overrides/'),
  }
  return registerModpackHandler(app, 'mcbbs', handler)
}
