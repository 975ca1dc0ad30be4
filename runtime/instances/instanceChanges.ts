import { isDeepStrictEqual } from 'node:util'
import type { Instance, RuntimeVersions } from '#shared/instances/Instance'
import type { EditInstanceOptions } from '#shared/services/InstanceService'
import type { InstanceEdit } from '#shared/state/InstanceState'
import { INSTANCE_FIELDS } from './createInstanceRecord.ts'

export type InstanceChanges = Omit<InstanceEdit, 'path'>

/** Returns the fields that an edit changes. Objects and lists are compared by value, as pages send copies. */
export function getInstanceChanges(instance: Instance, options: EditInstanceOptions): InstanceChanges {
  const wanted: InstanceChanges = { ...options }
  for (const name of ['minMemory', 'maxMemory'] as const) {
    if (name in options) wanted[name] = toMemory(name, options[name])
  }
  if ('server' in options) wanted.server = options.server || null
  const changed = INSTANCE_FIELDS.filter((name) => name in options && !isDeepStrictEqual(wanted[name], instance[name]))
  const changes: InstanceChanges = Object.fromEntries(changed.map((name) => [name, wanted[name]]))

  delete changes.runtime
  const runtime = getRuntimeChange(instance.runtime, options.runtime ?? {})
  if (runtime) {
    changes.runtime = runtime
    // The installed version belongs to the old combination of game and loaders.
    if (instance.version && !options.version) changes.version = ''
  }
  return changes
}

function toMemory(name: string, megabytes: unknown): number | undefined {
  if (megabytes === undefined) return undefined
  if (typeof megabytes === 'number') return Math.max(Math.floor(megabytes), 0)
  throw new TypeError(`Invalid Argument: Expect ${name} to be number or undefined! Got ${typeof megabytes}.`)
}

/** Returns all given versions if one of them is new. If that is the game's, loaders that are not given are removed. */
function getRuntimeChange(runtime: RuntimeVersions, given: Partial<RuntimeVersions>): Partial<RuntimeVersions> | undefined {
  const names = Object.keys(given) as (keyof RuntimeVersions)[]
  if (names.every((name) => (given[name] || '') === (runtime[name] || ''))) return undefined
  return Object.fromEntries(names.map((name) => [name, given[name] || '']))
}
