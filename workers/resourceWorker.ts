import { checksumSync } from '#runtime/resources/checksumSync'
import { serveWorker } from '#runtime/workers/serveWorker'

serveWorker({ checksum: checksumSync })
