import { checksumSync } from '#runtime/resources/checksumSync'
import type { FileToRead } from '#runtime/resources/gatherChecksums'
import { serveWorker } from '#runtime/workers/serveWorker'

serveWorker({ checksumAll: (files: FileToRead[]) => files.map((file) => checksumSync(...file)) })
