import { parentPort, workerData } from 'node:worker_threads'
import { readFriendGame } from '#runtime/peers/files/FriendGame'

// The thread ends after a single list of a friend's files, which frees all the memory used for it.
parentPort!.postMessage(await readFriendGame(workerData.bytes, workerData.remoteId))
