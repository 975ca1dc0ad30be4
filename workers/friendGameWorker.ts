import { parentPort, workerData } from 'node:worker_threads'
import { readFriendGame } from '#runtime/peers/files/FriendGame'

// It ends with this one list, and gives back all the memory that such lists take.
parentPort!.postMessage(await readFriendGame(workerData.bytes, workerData.remoteId))
