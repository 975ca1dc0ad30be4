import { once } from 'node:events'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { connect, createServer, type Socket } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'

const RECEIVED = 'received'
const ENDING = 'ending'

/** Timeout, in ms, for the answer of the running launcher. */
const ANSWER_TIMEOUT = 3000
const ATTEMPTS = 20

/** Timeout, in ms, for the end of a launcher that is quitting. It still has to save its data. */
const END_TIMEOUT = 30_000

/**
 * Makes this process the only launcher that uses a folder, or passes its arguments to the one that already does.
 * @param onSecondStart gets the arguments of another start. If it returns false, that start waits for the end of this process
 * @returns whether this process is the only launcher
 */
export async function requestSingleInstance(folder: string, args: string[], onSecondStart: (args: string[]) => boolean): Promise<boolean> {
  await mkdir(folder, { recursive: true })
  const address = await getAddress(folder)
  // The arguments are sent only once: a busy launcher reads them later, and would otherwise start a game for each copy.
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
    // The other process may be about to end, as after a relaunch. This process then takes its place.
    await sleep(100)
  }
  // On Windows, a pipe that exists but refuses the connection belongs to a launcher that runs as administrator.
  return !hasTold && process.platform !== 'win32'
}

export async function getAddress(folder: string): Promise<string> {
  if (process.platform !== 'win32') return join(folder, 'instance.sock')
  const { createHash } = await import('node:crypto')
  return `\\\\.\\pipe\\${createHash('sha1').update(folder.toLowerCase()).digest('hex')}`
}

async function tryToListen(address: string, onSecondStart: (args: string[]) => boolean): Promise<boolean> {
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    // A message ends with a line break, as Windows pipes cannot be half closed. Older versions of the launcher do that instead.
    const lines = createInterface(socket).on('error', () => {})
    lines.once('line', (message) => socket.end(onSecondStart(JSON.parse(message)) ? RECEIVED : ENDING))
    // Another start may close its connection without a message, when it only checks whether a launcher listens.
    lines.once('close', () => socket.end())
    socket.on('error', () => socket.destroy())
  })
  try {
    server.listen(address)
    await once(server, 'listening')
    // The server that marks the launcher as running must not keep the process running.
    server.unref()
    // After this event, the process may still wait for a DNS request. It must not block the next start of the launcher meanwhile.
    process.once('exit', () => server.close())
    return true
  } catch (error) {
    // If the system refuses the address for another reason, such as a path that is too long, the launcher runs without a lock.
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

/**
 * Sends the arguments of this start to the launcher that is already running.
 * @returns its answer; empty if there is none
 */
async function handOver(socket: Socket, args: string[]): Promise<string> {
  socket.setTimeout(ANSWER_TIMEOUT, () => socket.destroy())
  socket.write(`${JSON.stringify(args)}\n`)
  // Older versions of the launcher wait for the end of the connection. On Windows, ending it would cut off the answer.
  if (process.platform !== 'win32') socket.end()
  return text(socket).catch(() => '')
}

/**
 * Removes the socket of a killed launcher. If several launchers start at once, only the one with the lock file does so, after it
 * has checked again that no launcher listens there.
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
    // Removing the socket takes much less time, so the process that made the lock file was killed too.
    if (age > ANSWER_TIMEOUT) await rm(lock, { force: true })
    await sleep(20)
    return
  }
  const socket = await reach(address)
  if (socket) socket.destroy()
  else await rm(address, { force: true })
  await rm(lock, { force: true })
}
