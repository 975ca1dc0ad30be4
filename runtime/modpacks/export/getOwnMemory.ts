import type { Instance } from '#shared/instances/Instance'

/** Returns the memory settings of an instance, unless it uses those of the launcher: its record may then still contain old values. */
export function getOwnMemory({ assignMemory = true, minMemory, maxMemory }: Instance): Pick<Instance, 'minMemory' | 'maxMemory'> {
  return assignMemory === true ? { minMemory, maxMemory } : { minMemory: undefined, maxMemory: undefined }
}
