import { DownloadTask } from '#runtime/network/download/DownloadTask'
import { NetworkAgent } from '#runtime/network/NetworkAgent'
import { RangePolicy } from '#runtime/network/RangePolicy'

// A program of its own, because the certificate to trust is given to a program when it starts: each time it is told to,
// downloads one file as the launcher does, and answers with the milliseconds that it took.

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
