import { readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { DownloadMultipleTask } from '#runtime/download/DownloadMultipleTask'
import { DownloadTask } from '#runtime/download/DownloadTask'
import { DownloadThreads } from '#runtime/download/DownloadThreads'
import { startDownloadThreads } from '#runtime/download/startDownloadThreads'
import { NetworkAgent } from '#runtime/network/NetworkAgent'
import { RangePolicy } from '#runtime/network/RangePolicy'
import type { WorldFile } from '../world/World.ts'

// A program of its own, because the certificate to trust is given to a program when it starts:
// downloads the files of a list as the launcher does, from a cold start, and prints how many milliseconds it took.

const [, , , listFile, folder, proxy] = process.argv as string[]
const list: WorldFile[] = JSON.parse(readFileSync(listFile!, 'utf8'))
const logger = { log() {}, warn() {}, error() {} }
const app = { userAgent: 'benchmark', getLogger: () => logger, registryDisposer() {} }

const begin = performance.now()
const dispatcher = new NetworkAgent(app.userAgent)
const threads = new DownloadThreads(startDownloadThreads(app, resolve('dist/main/workers/downloadWorker.js')))
for (const part of [dispatcher, threads]) part.configure({ connectionLimit: 64, proxy: proxy! })
const shared = { dispatcher, threads, rangePolicy: new RangePolicy(dispatcher) }
const options = list.map(({ url, sha1, size }) => ({
  ...shared,
  url,
  destination: join(folder!, sha1.slice(0, 2), sha1),
  validator: { algorithm: 'sha1', hash: sha1 },
  expectedTotal: size,
}))
await (options.length === 1 ? new DownloadTask(options[0]!) : new DownloadMultipleTask(options)).startAndWait()
console.log(performance.now() - begin)
process.exit()
