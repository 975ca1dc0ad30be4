/*
 * Sends two kinds of trace records through the client it is given: what was read from mods and
 * packs, and the mod list of game runs that ended with code 0. The first kind comes straight from
 * resource events. The second is gathered by a launch middleware in two steps, which hand the data
 * from before the launch to after it in the launch context. A flight can switch the second kind
 * off.
 */
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import { getInstanceModStateKey } from '#shared/services/stateKeys'
import type { ResourceState } from '#shared/state/ResourceState'
import type { TelemetryClient } from '#shared/telemetry/TelemetryClient'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kFlights } from '../../core/registry/flights.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { JavaService } from '../../game/java/JavaService.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { InstanceService } from '../../instances/InstanceService.ts'
import { kResourceContext } from '../../resources/ResourceContext.ts'

/** Reports metadata of mods and packs, and which mods have run together without a crash. */
export async function setupResourceTelemetryClient(client: TelemetryClient, app: LauncherApp) {
  void app.registry.get(kResourceContext).then(({ eventBus }) => {
    eventBus.on('resourceParsed', (sha1, domain, metadata) => client.trackTrace(JSON.stringify(getPayload(sha1, metadata, undefined, domain))))
    eventBus.on('resourceUpdate', (updates) => {
      for (const { hash, metadata } of updates) {
        // An update like `{ modrinth: null }` has nothing left after this filter, so it is skipped
        // rather than sent as a bare hash.
        const known = Object.fromEntries(Object.entries(metadata ?? {}).filter(([, value]) => value !== undefined && value !== null))
        if (Object.keys(known).length === 0) continue
        client.trackTrace(JSON.stringify(getPayload(hash, known, known.name)), { properties: { name: 'resource-metadata' } })
      }
    })
  })
  const { disableMinecraftRunLog } = await app.registry.get(kFlights)
  if (!disableMinecraftRunLog) void app.registry.get(LaunchService).then((service) => reportGoodRuns(service, client, app))
}

function reportGoodRuns(launchService: LaunchService, client: TelemetryClient, { registry }: LauncherApp) {
  // A symbol cannot collide with keys that other middlewares put into the context. The cast lets
  // it pass as a string key.
  const run = Symbol('run') as unknown as string
  launchService.registerMiddleware({
    name: 'minecraft-run-telemetry',
    async onBeforeLaunch({ gameDirectory }, { side }, context) {
      // A server has only some of the game's mods.
      if (side === 'server') return
      const [states, instances] = await Promise.all([registry.get(ServiceStateManager), registry.getOrCreate(InstanceService)])
      // Read before the launch, as the files may change while the game runs. Without a loaded
      // state this is undefined and the run is not recorded; an empty list still counts.
      const mods = states.get<ResourceState>(getInstanceModStateKey(gameDirectory))?.files.map(({ hash }) => hash)
      const runtime = (await instances.getSharedInstancesState()).all[gameDirectory]?.runtime
      if (mods) context[run] = { mods: mods.join(','), runtime }
    },
    async onAfterLaunch({ code }, { options }, context) {
      // A server launch ends here too, as nothing was stored for it.
      if (code !== 0 || !context[run]) return
      const { all } = await (await registry.getOrCreate(JavaService)).getJavaState()
      const java = all.find(({ path }) => path === options.javaPath)
      // If no known Java has the path used, `java` is undefined and `JSON.stringify` leaves it
      // out.
      const message = { ...context[run], java: java && { majorVersion: java.majorVersion, version: java.version } }
      client.trackTrace(JSON.stringify(message), { properties: { name: 'minecraft-run-record-v2' } })
    },
  })
}

/** Returns what is reported about a mod or pack. Fields without a value are dropped when the record is converted to JSON. */
export function getPayload(sha1: string, metadata: ResourceMetadata, name?: string, domain?: string) {
  // `fabric` may be one object or a list, and `[fabric].flat()` makes a list of either: `{ id:
  // 'one', version: '1' }` becomes `[{ modId: 'one', version: '1' }]`.
  const { curseforge, modrinth, forge, neoforge, quilt, fabric } = metadata
  return {
    name,
    sha1,
    domain,
    curseforge: curseforge && { projectId: curseforge.projectId, fileId: curseforge.fileId },
    modrinth: modrinth && { projectId: modrinth.projectId, versionId: modrinth.versionId },
    forge: forge && { modId: forge.modid, version: forge.version },
    neoforge: neoforge && { modId: neoforge.modid, version: neoforge.version },
    quilt: quilt && { modId: quilt.quilt_loader.id, version: quilt.quilt_loader.version },
    fabric: fabric && [fabric].flat().map(({ id, version }) => ({ modId: id, version })),
  }
}
