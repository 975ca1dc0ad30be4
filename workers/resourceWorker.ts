import { serveWorker } from '#runtime/core/workers/serveWorker'
import { checksumAll } from '#runtime/resources/checksumSync'
import { getFingerprint, hashAndFiletypeResource, hashResource } from '#runtime/resources/hashResource'
import { ResourceParser } from '#runtime/resources/parsers/ResourceParser'
import type { ResourceParseRequest } from '#runtime/resources/parsers/ResourceTypeParser'

const parser = new ResourceParser()

serveWorker({
  checksumAll,
  hash: hashResource,
  hashAndFileType: hashAndFiletypeResource,
  fingerprint: getFingerprint,
  parse: (request: ResourceParseRequest) => parser.parse(request),
})
