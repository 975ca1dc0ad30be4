import { workerData } from 'node:worker_threads'
import { createDownloadThread } from '#runtime/download/downloadThread'
import { serveWorker } from '#runtime/workers/serveWorker'

serveWorker(createDownloadThread(workerData.userAgent))
