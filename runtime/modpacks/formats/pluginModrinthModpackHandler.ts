/*
 * Handles modpacks with a "modrinth.index.json" in their root. The index already contains paths,
 * digests and URLs, so listing the files needs no request; the client serves only to find the
 * modpack's own project by SHA-1.
 */
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { getInstanceConfigFromModrinthModpack } from '#shared/modpacks/instanceConfigs'
import type { ModrinthModpackManifest } from '#shared/modpacks/manifests'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { ModpackHandler } from '../ModpackHandler.ts'
import { getPathBelow, readJsonManifest } from './readManifest.ts'
import { registerModpackHandler } from './registerModpackHandler.ts'

export function pluginModrinthModpackHandler(app: LauncherApp) {
  const handler: ModpackHandler<ModrinthModpackManifest> = {
    readManifest: (zip, entries) => readJsonManifest(zip, entries, 'modrinth.index.json'),
    resolveInstanceOptions: getInstanceConfigFromModrinthModpack,

    async resolveModpackMarketMetadata(_path, sha1) {
      const client = await app.registry.get(ModrinthV2Client)
      // The answer is keyed by digest, so the SHA-1 that was sent also picks the version. An
      // unknown one gives undefined.
      const version = (await client.getProjectVersionsByHash([sha1]))[sha1]
      return version && { modrinth: { projectId: version.project_id, versionId: version.id } }
    },

    // Copies just these four fields, so anything else in an entry is dropped. A missing size
    // becomes 0.
    resolveInstanceFiles: async ({ files = [] }) => files.map(({ path, hashes, downloads, fileSize = 0 }) => ({ path, hashes, downloads, size: fileSize })),

    // An entry below "server-overrides/" matches neither prefix and gives undefined.
    resolveUnpackPath: (_manifest, entry) => getPathBelow(entry, 'overrides/') ?? getPathBelow(entry, 'client-overrides/'),
  }
  return registerModpackHandler(app, 'modrinth', handler)
}
