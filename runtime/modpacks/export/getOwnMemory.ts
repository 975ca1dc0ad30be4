import type { Instance } from '#shared/instances/Instance'

/** Returns the memory settings of an instance, unless its memory is automatic or unlimited: the record may then contain old values. */
export function getOwnMemory({ assignMemory = true, minMemory, maxMemory }: Instance): Pick<Instance, 'minMemory' | 'maxMemory'> {
  return assignMemory === true ? { minMemory, maxMemory } : { minMemory: undefined, maxMemory: undefined }
}
