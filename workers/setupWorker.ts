import { getDiskInfo } from '#runtime/setup/getDiskInfo'
import { serveWorker } from '#runtime/workers/serveWorker'

serveWorker({ getDiskInfo })
