import type { Instance } from '#shared/instances/Instance'

/** The amounts of memory that an instance gives to its game. Those of earlier times stay in its record, and would be too much for others. */
export function getOwnMemory({ assignMemory = true, minMemory, maxMemory }: Instance): Pick<Instance, 'minMemory' | 'maxMemory'> {
  return assignMemory === true ? { minMemory, maxMemory } : { minMemory: undefined, maxMemory: undefined }
}
