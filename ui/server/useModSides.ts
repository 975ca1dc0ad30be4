import { until } from '@vueuse/core'
import { computed, type Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { modrinthClient } from '../market/clients.ts'
import { getModrinthLoaders } from '../market/loaders.ts'
import { getModSide, type ModSide } from '../mods/getModSide.ts'
import { useAnswer } from '../shell/util/useAnswer.ts'

/** Maximum time to wait for Modrinth's answer, in ms. */
const PATIENCE = 10_000

/** Whether clients, servers or both need each mod. Modrinth's data is better than that of the mods themselves. */
export function useModSides(mods: Ref<ModFile[]>, runtime: Ref<RuntimeVersions>, isNeeded: Ref<boolean>) {
  const loader = computed(() => getModrinthLoaders(runtime.value)[0])
  const hashes = computed(() => (isNeeded.value && loader.value ? mods.value.map(({ hash }) => hash) : []))
  const { answer, isPending } = useAnswer(
    () => hashes.value.join(),
    (signal) =>
      fetchSides(
        mods.value.filter(({ hash }) => hashes.value.includes(hash)),
        signal,
      ),
  )
  return {
    getSide: (mod: ModFile): ModSide => (loader.value ? answer.value?.get(mod.hash) || getModSide(mod, loader.value) : ''),
    /** Waits until Modrinth has answered, or until the timeout. Many servers crash with mods that are only for clients. */
    waitForSides: () => until(isPending).toBe(false, { timeout: PATIENCE }),
  }
}

/** Asks Modrinth whether clients or servers need the mods. Returns the answers by the mods' SHA-1. */
async function fetchSides(mods: ModFile[], signal: AbortSignal): Promise<Map<string, ModSide>> {
  const unknown = mods.filter(({ modrinth }) => !modrinth).map(({ hash }) => hash)
  const versions = unknown.length ? await modrinthClient.getProjectVersionsByHash(unknown, 'sha1', signal) : {}
  const ids = new Map(mods.map(({ hash, modrinth }) => [hash, modrinth?.projectId ?? versions[hash]?.project_id]))
  const known = [...new Set(ids.values())].filter((id) => id !== undefined)
  const projects = known.length ? await modrinthClient.getProjects(known, signal) : []
  const sides = new Map(projects.map((project) => [project.id, getSide(project)]))
  return new Map([...ids].map(([hash, id]) => [hash, sides.get(id ?? '') ?? '']))
}

function getSide({ client_side: client, server_side: server }: { client_side: string; server_side: string }): ModSide {
  if (client === 'unsupported') return 'SERVER'
  return server === 'unsupported' ? 'CLIENT' : 'BOTH'
}
