import { decode, guessEncodingByBuffer } from '#runtime/launch/encoding'
import { serveWorker } from '#runtime/workers/serveWorker'

serveWorker({ decode, guessEncodingByBuffer })
