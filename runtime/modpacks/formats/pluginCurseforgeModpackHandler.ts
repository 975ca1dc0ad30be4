/*
 * Recognises CurseForge modpacks and tells the modpack service how to install them. The manifest
 * from the archive's root feeds the later steps: it supplies the instance's options, the file ids
 * to look up at CurseForge, and the name of the folder to unpack. The client is requested from the
 * registry only when a step needs it, so registration does not wait for it.
 */
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { getInstanceConfigFromCurseforgeModpack } from '#shared/modpacks/instanceConfigs'
import type { CurseforgeModpackManifest } from '#shared/modpacks/manifests'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kResourceWorker } from '../../resources/ResourceWorker.ts'
import type { ModpackHandler } from '../ModpackHandler.ts'
import { resolveCurseforgeFiles } from './curseforgeFiles.ts'
import { getPathBelow, readJsonManifest } from './readManifest.ts'
import { registerModpackHandler } from './registerModpackHandler.ts'

/** Id of Minecraft at CurseForge. */
const MINECRAFT = 432

export function pluginCurseforgeModpackHandler(app: LauncherApp) {
  const getClient = () => app.registry.get(CurseforgeV1Client)
  const handler: ModpackHandler<CurseforgeModpackManifest> = {
    async readManifest(zip, entries) {
      const manifest = await readJsonManifest<CurseforgeModpackManifest>(zip, entries, 'manifest.json')
      // Other archives may also contain a file "manifest.json", even modpacks of MultiMC.
      return manifest?.minecraft && !entries.has('mmc-pack.json') ? manifest : undefined
    },
    resolveInstanceOptions: getInstanceConfigFromCurseforgeModpack,

    async resolveModpackMarketMetadata(path) {
      const [client, worker] = await Promise.all([getClient(), app.registry.get(kResourceWorker)])
      // The archive is looked up by its fingerprint, not its name. Without an exact match, `file`
      // and therefore the result are undefined.
      const { exactMatches } = await client.getFingerprintsMatchesByGameId(MINECRAFT, [await worker.fingerprint(path)])
      const file = exactMatches[0]?.file
      return file && { curseforge: { projectId: file.modId, fileId: file.id } }
    },

    async resolveInstanceFiles({ files = [] }) {
      // Entries without a numeric id cannot be looked up and are dropped. If none remain, the
      // client is not even requested.
      const listed = files.filter(({ fileID }) => typeof fileID === 'number')
      return listed.length ? resolveCurseforgeFiles(await getClient(), listed, app.getLogger('CurseforgeModpack')) : []
    },

    // A missing or empty `overrides` falls back to the usual folder. Both "files" and "files/"
    // become the prefix "files/", so an entry such as "files-old/a.txt" does not match.
    resolveUnpackPath: ({ overrides }, entry) => getPathBelow(entry, `${overrides || 'overrides'}`.replace(/\/?$/, '/')),
  }
  return registerModpackHandler(app, 'curseforge', handler)
}
