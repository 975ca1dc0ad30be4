import { once } from 'node:events'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { connect, createServer, type Socket } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'

const RECEIVED = 'received'
const ENDING = 'ending'

/** How long the running program may take to answer, and how long it may take to make room once it ends. */
const ANSWER_TIMEOUT = 3000
const ATTEMPTS = 20

/** A program that says that it ends has still to save what is open, and gives up itself when that takes too long. */
const END_TIMEOUT = 30_000

/**
 * Makes this process the only one that uses a folder, or hands its arguments to the process that already does.
 * @param onSecondStart answers whether it takes the arguments of another start, which otherwise waits for the end of this process
 * @returns whether this process is the only one
 */
export async function requestSingleInstance(folder: string, args: string[], onSecondStart: (args: string[]) => boolean): Promise<boolean> {
  await mkdir(folder, { recursive: true })
  const address = await getAddress(folder)
  // A launcher that is too busy to answer still reads it later, and would start a game for each time that it was told.
  let hasTold = false
  const deadline = Date.now() + END_TIMEOUT
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    if (await tryToListen(address, onSecondStart)) return true
    const socket = await reach(address)
    if (!socket) {
      await removeAbandoned(address)
      continue
    }
    const answer = hasTold ? '' : await handOver(socket, args)
    socket.destroy()
    if (answer === RECEIVED) return false
    if (answer === ENDING && Date.now() < deadline) attempt = 0
    else hasTold = true
    // The other process may be just ending: after a relaunch this one is to take its place.
    await sleep(100)
  }
  // No pipe outlives its program. One that is taken and lets nobody in is that of a launcher with more rights.
  return !hasTold && process.platform !== 'win32'
}

export async function getAddress(folder: string): Promise<string> {
  if (process.platform !== 'win32') return join(folder, 'instance.sock')
  const { createHash } = await import('node:crypto')
  return `\\\\.\\pipe\\${createHash('sha1').update(folder.toLowerCase()).digest('hex')}`
}

async function tryToListen(address: string, onSecondStart: (args: string[]) => boolean): Promise<boolean> {
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    // Up to the end of a line, as the pipes of Windows cannot be half closed. Older builds end with their half instead.
    const lines = createInterface(socket).on('error', () => {})
    lines.once('line', (message) => socket.end(onSecondStart(JSON.parse(message)) ? RECEIVED : ENDING))
    // Another start may only want to see whether somebody listens.
    lines.once('close', () => socket.end())
    socket.on('error', () => socket.destroy())
  })
  try {
    server.listen(address)
    await once(server, 'listening')
    // The lock alone keeps no program running.
    server.unref()
    // A process that waits for a name server lingers after its end, and must not keep out the start that follows it.
    process.once('exit', () => server.close())
    return true
  } catch (error) {
    // A system that refuses the address for another reason, such as a path that is too long, has no lock to offer.
    return (error as NodeJS.ErrnoException).code !== 'EADDRINUSE'
  }
}

function reach(address: string): Promise<Socket | undefined> {
  const socket = connect(address)
  return once(socket, 'connect').then(
    () => socket,
    () => undefined,
  )
}

/** @returns what the other process has answered, if anything */
async function handOver(socket: Socket, args: string[]): Promise<string> {
  socket.setTimeout(ANSWER_TIMEOUT, () => socket.destroy())
  socket.write(`${JSON.stringify(args)}\n`)
  // An older build, which runs on after it has installed an update, waits for this. On Windows it would cut off the answer.
  if (process.platform !== 'win32') socket.end()
  return text(socket).catch(() => '')
}

/**
 * Removes what a program that was killed has left. Of several starts at once one does it, after a look of its own:
 * another one may listen there again, and a socket that is in use must never be taken away.
 */
async function removeAbandoned(address: string) {
  if (process.platform === 'win32') return sleep(100)
  const lock = `${address}.lock`
  try {
    await writeFile(lock, '', { flag: 'wx' })
  } catch {
    const age = await stat(lock).then(
      ({ mtimeMs }) => Date.now() - mtimeMs,
      () => 0,
    )
    // Nobody needs that long: the one who made the lock was killed too.
    if (age > ANSWER_TIMEOUT) await rm(lock, { force: true })
    await sleep(20)
    return
  }
  const socket = await reach(address)
  if (socket) socket.destroy()
  else await rm(address, { force: true })
  await rm(lock, { force: true })
}
