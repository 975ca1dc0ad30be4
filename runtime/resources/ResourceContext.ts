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

/** News about a content that did not come from reading it, such as the market's names for it. */
export interface ResourceMetadataUpdate extends ResourceUpdate {
  /** More names of the content, and addresses from which it can be downloaded. */
  uris?: string[]
}

/** What the index tells the rest of the main process. */
export interface ResourceEvents {
  /** A file of a watched folder has been read, or was known already. */
  resourceParsed: [sha1: string, domain: ResourceDomain, metadata: ResourceMetadata]
  /** News about contents has been stored. Every watched folder takes it over. */
  resourceUpdate: [updates: ResourceMetadataUpdate[]]
  /** News that does not say about which content it is. */
  resourceUpdateMetadataError: [update: ResourceMetadataUpdate, error: Error]
}

/** What every part of the index works with. */
export interface ResourceContext extends Pick<ResourceWorker, 'hash' | 'hashAndFileType'> {
  db: ResourceDatabase
  /** Stores something soon, together with others. Nobody waits for it. */
  writeSoon(write: Write): void
  /** What a file says of itself. */
  parse(request: ResourceParseRequest): Promise<ParsedResource>
  logger: Logger
  /** The game data folder. */
  root: string
  eventBus: EventEmitter<ResourceEvents>
  /** The contents that were read once more since the start, as the readers may have learnt since. */
  contentsReadAgain: Set<string>
}

export const kResourceContext: InjectionKey<ResourceContext> = Symbol('resourceContext')
