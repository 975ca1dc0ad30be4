import type { EventEmitter } from 'node:events'
import type { ResourceDomain, ResourceUpdate } from '#shared/resources/Resource'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { Logger } from '../core/logs/Logger.ts'
import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import type { Write } from './database/gatherWrites.ts'
import type { ResourceDatabase } from './database/ResourceDatabase.ts'
import type { ParsedResource } from './parsers/parseResource.ts'
import type { ResourceParseRequest } from './parsers/ResourceTypeParser.ts'
import type { ResourceWorker } from './ResourceWorker.ts'

/** New metadata of a mod, pack or world from another source than its file, such as a market. */
export interface ResourceMetadataUpdate extends ResourceUpdate {
  /** More URIs of the same file, including URLs for downloading it. */
  uris?: string[]
}

export interface ResourceEvents {
  /** A file of a watched folder was read, or was already known. */
  resourceParsed: [sha1: string, domain: ResourceDomain, metadata: ResourceMetadata]
  /** New metadata has been stored, which all watched folders show. */
  resourceUpdate: [updates: ResourceMetadataUpdate[]]
  /** An update of metadata lacks the hash of the file that it is about. */
  resourceUpdateMetadataError: [update: ResourceMetadataUpdate, error: Error]
}

export interface ResourceContext extends Pick<ResourceWorker, 'hash' | 'hashAndFileType'> {
  db: ResourceDatabase
  /** Queues a write to the resource index, which soon runs in a common transaction with others. */
  writeSoon(write: Write): void
  parse(request: ResourceParseRequest): Promise<ParsedResource>
  logger: Logger
  /** Path of the game data folder. */
  root: string
  eventBus: EventEmitter<ResourceEvents>
  /** Hashes of files that were read since the launcher's start, and need not be read again. */
  contentsReadAgain: Set<string>
}

export const kResourceContext: InjectionKey<ResourceContext> = Symbol('resourceContext')
