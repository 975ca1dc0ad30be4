import { serveWorker } from '#runtime/core/workers/serveWorker'
import { checksumAll } from '#runtime/resources/checksumSync'

serveWorker({ checksumAll })
