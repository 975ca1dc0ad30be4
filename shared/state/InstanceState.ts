import type { Instance, RuntimeVersions } from '../instances/Instance.ts'
import { LAUNCH_SETTINGS } from '../schemas/instance.ts'

/** Changes of the instance with this path. `instanceEdit` decides whether a property set to undefined is cleared or ignored. */
export type InstanceEdit = Partial<Omit<Instance, 'path' | 'runtime'>> & { path: string; runtime?: Partial<RuntimeVersions> }

const isSet = (value: unknown) => value !== undefined && value !== null

export class InstanceState {
  static readonly stateName = 'InstanceState'
  static readonly mutations = ['instanceAdd', 'instanceRemove', 'instanceMove', 'instanceEdit'] as const

  /** Instances by path. The objects are the same as in `instances`. */
  all: Record<string, Instance> = {}
  /** Instances in the order in which they were added. */
  instances: Instance[] = []

  instanceAdd(instance: Instance) {
    if (this.all[instance.path]) return
    const record = { ...instance }
    this.all[record.path] = record
    this.instances.push(record)
  }

  instanceRemove(path: string) {
    delete this.all[path]
    this.instances = this.instances.filter((instance) => instance.path !== path)
  }

  instanceMove({ from, to }: { from: string; to: string }) {
    const instance = this.instances.find(({ path }) => path === from)
    if (!instance) return
    instance.path = to
    delete this.all[from]
    this.all[to] = instance
  }

  instanceEdit(edit: InstanceEdit) {
    const instance = this.instances.find(({ path }) => path === edit.path)
    if (!instance) return

    if (typeof edit.name === 'string') instance.name = edit.name
    if (edit.author) instance.author = edit.author
    if (edit.description) instance.description = edit.description
    if (typeof edit.version === 'string') instance.version = edit.version
    if ('server' in edit) editServer(instance, edit.server)
    if (edit.runtime) editRuntime(instance.runtime, edit.runtime)

    for (const key of REPLACED_WHEN_PRESENT) {
      const value = edit[key]
      // Lists are sealed, as arguments are always replaced as a whole.
      if (key in edit) Object.assign(instance, { [key]: Array.isArray(value) ? Object.seal([...value]) : value })
    }
    for (const key of REPLACED_WHEN_SET) {
      if (isSet(edit[key])) Object.assign(instance, { [key]: edit[key] })
    }
  }
}

/** Settings that can be cleared: a launch setting without a value falls back to the global one. */
const REPLACED_WHEN_PRESENT = [...LAUNCH_SETTINGS, 'java'] as const

const REPLACED_WHEN_SET = ['url', 'icon', 'modpackVersion', 'fileApi', 'upstream', 'tags', 'playtime', 'lastPlayedDate', 'lastAccessDate'] as const

function editServer(instance: Instance, server: Instance['server']) {
  if (!server) {
    instance.server = server
  } else if (instance.server) {
    if (server.host) instance.server.host = server.host
    if (server.port) instance.server.port = server.port
  } else {
    instance.server = { host: server.host, port: server.port }
  }
}

export function editRuntime(runtime: RuntimeVersions, edit: Partial<RuntimeVersions>) {
  if (typeof edit.minecraft === 'string' && edit.minecraft !== runtime.minecraft) {
    // These loaders support only one version of the game.
    Object.assign(runtime, { minecraft: edit.minecraft, forge: '', neoForged: '', liteloader: '', optifine: '' })
  }
  for (const [loader, version] of Object.entries(edit)) {
    if (loader !== 'minecraft' && typeof version === 'string') Object.assign(runtime, { [loader]: version })
  }
}
