import { once } from 'node:events'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'

const RECEIVED = 'received'

/** How long the running program may take to answer, and how long it may take to make room once it ends. */
const ANSWER_TIMEOUT = 3000
const ATTEMPTS = 20

/**
 * Makes this process the only one that uses a folder, or hands its arguments to the process that already does.
 * @returns whether this process is the only one
 */
export async function requestSingleInstance(folder: string, args: string[], onSecondStart: (args: string[]) => void): Promise<boolean> {
  await mkdir(folder, { recursive: true })
  const address = await getAddress(folder)
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    if (await tryToListen(address, onSecondStart)) return true
    const answer = await handOver(address, args)
    if (answer === RECEIVED) return false
    if (answer === 'nobody') await removeAbandoned(address)
    // The other process is just ending: after a relaunch this one is to take its place.
    else await sleep(100)
  }
  return true
}

async function getAddress(folder: string): Promise<string> {
  if (process.platform !== 'win32') return join(folder, 'instance.sock')
  const { createHash } = await import('node:crypto')
  return `\\\\.\\pipe\\${createHash('sha1').update(folder.toLowerCase()).digest('hex')}`
}

async function tryToListen(address: string, onSecondStart: (args: string[]) => void): Promise<boolean> {
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    // Read by events: to read a socket as a whole closes it, and the other start waits for the answer.
    let message = ''
    socket.setEncoding('utf8').on('data', (part) => (message += part))
    socket.on('end', () => {
      // Another start may only want to see whether somebody listens.
      if (!message) return socket.end()
      socket.end(RECEIVED)
      onSecondStart(JSON.parse(message))
    })
    socket.on('error', () => socket.destroy())
  })
  try {
    server.listen(address)
    await once(server, 'listening')
    // The lock alone keeps no program running.
    server.unref()
    return true
  } catch (error) {
    // A system that refuses the address for another reason, such as a path that is too long, has no lock to offer.
    return (error as NodeJS.ErrnoException).code !== 'EADDRINUSE'
  }
}

async function handOver(address: string, args: string[]): Promise<string> {
  const socket = connect(address)
  try {
    await once(socket, 'connect')
  } catch {
    return 'nobody'
  }
  socket.setTimeout(ANSWER_TIMEOUT, () => socket.destroy())
  socket.end(JSON.stringify(args))
  return text(socket).catch(() => '')
}

/**
 * Removes what a program that was killed has left. Of several starts at once one does it, after a look of its own:
 * another one may listen there again, and a socket that is in use must never be taken away.
 */
async function removeAbandoned(address: string) {
  if (process.platform === 'win32') return
  const lock = `${address}.lock`
  try {
    await writeFile(lock, '', { flag: 'wx' })
  } catch {
    const age = await stat(lock).then(({ mtimeMs }) => Date.now() - mtimeMs, () => 0)
    // Nobody needs that long: the one who made the lock was killed too.
    if (age > ANSWER_TIMEOUT) await rm(lock, { force: true })
    await sleep(20)
    return
  }
  const socket = connect(address)
  const isInUse = await once(socket, 'connect').then(() => true, () => false)
  socket.destroy()
  if (!isInUse) await rm(address, { force: true })
  await rm(lock, { force: true })
}
