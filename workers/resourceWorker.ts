/*
 * Serves checksums, hashes and the parsing of resources from a worker thread, where parsing shares
 * one image storage.
 */
import { ImageStorage } from '#runtime/core/media/ImageStorage'
import { serveWorker } from '#runtime/core/workers/serveWorker'
import { checksumAll } from '#runtime/resources/checksumSync'
import { getFingerprint, hashAndFiletypeResource, hashResource } from '#runtime/resources/hashResource'
import { parseResource } from '#runtime/resources/parsers/parseResource'
import type { ResourceParseRequest } from '#runtime/resources/parsers/ResourceTypeParser'

let images: ImageStorage | undefined

serveWorker({
  checksumAll,
  hash: hashResource,
  hashAndFileType: hashAndFiletypeResource,
  fingerprint: getFingerprint,
  // The first request creates the storage. Later ones reuse it, whatever their `imageFolder` is.
  parse: (request: ResourceParseRequest, imageFolder: string) => parseResource(request, (images ??= new ImageStorage(imageFolder))),
})
