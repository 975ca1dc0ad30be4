import { once } from 'node:events'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import pLimit from 'p-limit'
import type { FriendGame, ReadFriendGame } from '#runtime/peers/files/FriendGame'
import { PeerHub } from '#runtime/peers/PeerHub'
import type { PeerHostCalls } from '#runtime/peers/processContract'
import { ProcessLine } from '#runtime/peers/ProcessLine'
import { createPromiseSignal } from '#shared/util/promiseSignal'

// Separate process for the connections to other players, so that a crash of their native library does not end the launcher.

const ready = createPromiseSignal<PeerHub>()
const host = new ProcessLine<PeerHostCalls>(process, ready.promise)

/** Reads the list of one friend's files at a time, as lists can be long. */
const oneByOne = pLimit(1)
const readInThread: ReadFriendGame = async (bytes, remoteId) => {
  const thread = new Worker(join(import.meta.dirname, 'friendGameWorker.js'), { workerData: { bytes, remoteId }, transferList: [bytes.buffer] })
  const [game] = await once(thread, 'message')
  return game as FriendGame
}

// The process ends with the launcher, even if that crashes. It ignores Ctrl+C, which a terminal sends to both processes.
process.on('disconnect', () => void ready.promise.then((hub) => hub.end()).finally(endAtOnce))
process.on('SIGINT', () => {})

/** Ends the process without waiting for running DNS requests, as `process.exit` would. */
function endAtOnce() {
  process.kill(process.pid, 'SIGKILL')
}

const { resourcePath, sessionId } = await host.call('multiplayer-init')
const hub = new PeerHub(host, sessionId, join(resourcePath, 'temp/shared'), undefined, (...list) => oneByOne(() => readInThread(...list)))
await hub.start()
ready.resolve(hub)
// An error in one connection must not end those to the other players.
process.on('uncaughtException', (error) => console.error(error))
