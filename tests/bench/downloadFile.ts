import { DownloadTask } from '#runtime/network/download/DownloadTask'
import { NetworkAgent } from '#runtime/network/NetworkAgent'
import { RangePolicy } from '#runtime/network/RangePolicy'

// Downloads a file like the launcher at each message, and answers with the duration in ms. Node reads additional certificates
// only at its start, so this is a process of its own.

const [, , , url, hash, destination, proxy] = process.argv as string[]
const dispatcher = new NetworkAgent('benchmark')
dispatcher.configure({ connectionLimit: 64, proxy: proxy! })
const options = { url: url!, destination: destination!, dispatcher, rangePolicy: new RangePolicy(dispatcher) }

process.on('message', async () => {
  const begin = performance.now()
  await new DownloadTask({ ...options, validator: { algorithm: 'sha1', hash: hash! }, skipPrevalidate: true }).startAndWait()
  process.send!(performance.now() - begin)
})
process.send!('ready')
