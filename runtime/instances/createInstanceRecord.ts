import { createTemplate, type Instance, type InstanceData, type RuntimeVersions } from '#shared/instances/Instance'
import { InstanceSchema } from '#shared/schemas/instance'

/** All fields of `instance.json`, including those that a new record lacks, such as the command to run before the game. */
export const INSTANCE_FIELDS = Object.keys(InstanceSchema.properties as object) as (keyof InstanceData)[]

type InstanceSource = Partial<Omit<Instance, 'runtime'>> & { runtime?: Partial<RuntimeVersions> }

/** Creates a complete record. Values of a wrong type are replaced by defaults, as a page or a file may have them. */
export function createInstanceRecord(source: InstanceSource, path: string): Instance {
  const template = createTemplate()
  const fields = INSTANCE_FIELDS.filter((name) => name !== 'runtime' && isSameKind(source[name], template[name]))
  const versions = Object.entries(source.runtime ?? {}).filter(([, version]) => typeof version === 'string')
  const record: Instance = {
    ...template,
    ...Object.fromEntries(fields.map((name) => [name, source[name]])),
    runtime: { ...template.runtime, ...Object.fromEntries(versions) },
    path,
  }
  return { ...record, name: record.name.trim() }
}

export function createNewRecord(source: InstanceSource, path: string): Instance {
  const record = createInstanceRecord(source, path)
  // Forms and other launchers use 0 and empty lists for the defaults. In a record, these would mean no memory and no arguments.
  for (const key of ['minMemory', 'maxMemory'] as const) record[key] ||= undefined
  for (const key of ['vmOptions', 'mcOptions'] as const) if (!record[key]?.length) record[key] = undefined
  return record
}

function isSameKind(value: unknown, initial: unknown): boolean {
  if (value === undefined || value === null) return false
  if (initial === undefined || initial === null) return true
  return typeof value === typeof initial && Array.isArray(value) === Array.isArray(initial)
}
