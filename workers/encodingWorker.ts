/*
 * Guesses encodings and decodes text in a worker thread.
 */
import { serveWorker } from '#runtime/core/workers/serveWorker'
import { decode, guessEncodingByBuffer } from '#runtime/game/launch/output/encoding'

serveWorker({ decode, guessEncodingByBuffer })
