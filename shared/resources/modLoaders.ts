/*
 * Tell by a metadata entry whether a resource is a Forge or Fabric mod.
 */
import type { Resource } from './Resource.ts'

export const isForgeResource = (resource: Pick<Resource, 'metadata'>) => Boolean(resource.metadata.forge)
export const isFabricResource = (resource: Pick<Resource, 'metadata'>) => Boolean(resource.metadata.fabric)
