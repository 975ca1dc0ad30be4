import { once } from 'node:events'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import pLimit from 'p-limit'
import type { FriendGame, ReadFriendGame } from '#runtime/peers/files/FriendGame'
import { PeerHub } from '#runtime/peers/PeerHub'
import type { PeerHostCalls } from '#runtime/peers/processContract'
import { ProcessLine } from '#runtime/peers/ProcessLine'
import { createPromiseSignal } from '#shared/util/promiseSignal'

// The connections to other players have a process of their own: a crash of their library costs them, and nothing else.

const ready = createPromiseSignal<PeerHub>()
const host = new ProcessLine<PeerHostCalls>(process, ready.promise)

/** Several friends can share long lists at the same moment. */
const oneByOne = pLimit(1)
const readInThread: ReadFriendGame = async (bytes, remoteId) => {
  const thread = new Worker(join(import.meta.dirname, 'friendGameWorker.js'), { workerData: { bytes, remoteId }, transferList: [bytes.buffer] })
  const [game] = await once(thread, 'message')
  return game as FriendGame
}

// It ends with the launcher, however that ends, and not with a key that the terminal sends to both.
process.on('disconnect', () => void ready.promise.then((hub) => hub.end()).finally(endAtOnce))
process.on('SIGINT', () => {})

/** An ordinary exit would first wait for names of servers that the system still looks for. */
function endAtOnce() {
  process.kill(process.pid, 'SIGKILL')
}

const { resourcePath, sessionId } = await host.call('multiplayer-init')
const hub = new PeerHub(host, sessionId, join(resourcePath, 'temp/shared'), undefined, (...list) => oneByOne(() => readInThread(...list)))
await hub.start()
ready.resolve(hub)
// Whatever a friend or a program of this machine has brought about, it costs no connection but its own.
process.on('uncaughtException', (error) => console.error(error))
