import { serveWorker } from '#runtime/core/workers/serveWorker'
import { checksumSync } from '#runtime/resources/checksumSync'
import type { FileToRead } from '#runtime/resources/gatherChecksums'

serveWorker({ checksumAll: (files: FileToRead[]) => files.map((file) => checksumSync(...file)) })
