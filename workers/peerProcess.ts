import { PeerHub } from '#runtime/peers/PeerHub'
import type { PeerHostCalls } from '#runtime/peers/processContract'
import { ProcessLine } from '#runtime/peers/ProcessLine'
import { createPromiseSignal } from '#shared/util/promiseSignal'

// The connections to other players have a process of their own: a crash of their library costs them, and nothing else.

const ready = createPromiseSignal<PeerHub>()
const host = new ProcessLine<PeerHostCalls>(process, ready.promise)

// It ends with the launcher, however that ends, and not with a key that the terminal sends to both.
process.on('disconnect', () => void ready.promise.then((hub) => hub.end()).finally(() => process.exit()))
process.on('SIGINT', () => {})

const { sessionId } = await host.call('multiplayer-init')
const hub = new PeerHub(host, sessionId)
await hub.start()
ready.resolve(hub)
