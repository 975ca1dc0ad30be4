/*
 * Looks up information about disks in a worker thread.
 */
import { getDiskInfo } from '#runtime/app/setup/getDiskInfo'
import { serveWorker } from '#runtime/core/workers/serveWorker'

serveWorker({ getDiskInfo })
