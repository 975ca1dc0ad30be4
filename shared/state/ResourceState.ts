/*
 * Keeps a list of resources and applies batches of operations to it in their order. Upserts and
 * removals find a file by its path, other updates by its hash.
 */
import { applyUpdateToResource, ResourceUpdateKind, type Resource, type ResourceOperation } from '../resources/Resource.ts'

export class ResourceState {
  static readonly stateName = 'ResourceState'
  static readonly mutations = ['filesUpdates'] as const

  files: Resource[] = []

  filesUpdates(operations: ResourceOperation[]) {
    // Changes to the list are collected in a copy, so `files` is replaced once per batch.
    const files = [...this.files]
    for (const [item, kind] of operations) {
      if (!item) {
        console.warn('Invalid resource', item)
      } else if (kind === ResourceUpdateKind.Upsert) {
        const index = files.findIndex((file) => file.path === item.path)
        if (index === -1) files.push(item)
        else files[index] = item
      } else if (kind === ResourceUpdateKind.Remove) {
        const index = files.findIndex((file) => file.path === item)
        if (index !== -1) files.splice(index, 1)
      } else {
        for (const update of item) {
          // Doesn't stop at the first match, as files at different paths can have the same hash.
          for (const file of files) {
            if (file.hash === update.hash) applyUpdateToResource(file, update)
          }
        }
      }
    }
    this.files = files
  }
}
