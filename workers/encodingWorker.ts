import { decode, guessEncodingByBuffer } from '#runtime/launch/output/encoding'
import { serveWorker } from '#runtime/workers/serveWorker'

serveWorker({ decode, guessEncodingByBuffer })
