/*
 * Serves downloads from a worker thread, with the user agent from `workerData`.
 */
import { workerData } from 'node:worker_threads'
import { serveWorker } from '#runtime/core/workers/serveWorker'
import { createDownloadThread } from '#runtime/network/download/downloadThread'

serveWorker(createDownloadThread(workerData.userAgent))
