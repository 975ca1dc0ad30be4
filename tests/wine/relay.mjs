// The Linux side of standIn.c: starts the Linux programs that stand-ins request. A message consists of its subject (1 byte), its
// length (4 bytes) and its content. An empty message closes a file descriptor's input.
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { toLinux } from './places.mjs'
import { startLinuxProgram } from './linuxPrograms.mjs'

const [PASSWORD, WORD_OF_COMMAND, VARIABLE, FOLDER, EXIT_CODE] = [10, 11, 12, 13, 14]
const HEAD = 5

/** Starts the relay. Returns a function that ends it with all programs that it started. */
export async function startRelay() {
  // Stand-ins have to send this password, as every user of this machine can connect to the port.
  const password = randomUUID()
  const sockets = new Set()
  const server = createServer({ noDelay: true }, (socket) => {
    sockets.add(socket)
    socket.on('error', () => {}).on('close', () => sockets.delete(socket))
    serve(socket, password)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  writeFileSync(toLinux('C:\\relay.txt'), `${server.address().port} ${password}`, { mode: 0o600 })
  return async () => {
    server.close()
    await Promise.all([...sockets].map((socket) => once(socket.destroy(), 'close')))
  }
}

function serve(socket, password) {
  const command = []
  const variables = {}
  let isKnown = false
  let program
  const send = (subject, bytes) => {
    const head = Buffer.alloc(HEAD, subject)
    head.writeUInt32LE(bytes.length, 1)
    socket.write(Buffer.concat([head, bytes]))
  }
  socket.on('close', () => program?.end())
  readMessages(socket, (subject, bytes) => {
    if (isKnown && subject < PASSWORD) return program?.write(subject, bytes)
    const text = bytes.toString('utf16le')
    isKnown ||= subject === PASSWORD && text === password
    if (!isKnown) return socket.destroy()
    if (subject === WORD_OF_COMMAND) command.push(text)
    if (subject === VARIABLE) variables[text.split('=')[0]] = toLinux(text.slice(text.indexOf('=') + 1))
    if (subject === FOLDER) program = startLinuxProgram({ command, variables, folder: text }, send, (code) => send(EXIT_CODE, Buffer.of(code)))
  })
}

function readMessages(socket, onMessage) {
  let rest = Buffer.alloc(0)
  socket.on('data', (bytes) => {
    rest = Buffer.concat([rest, bytes])
    while (!socket.destroyed && rest.length >= HEAD && rest.length >= HEAD + rest.readUInt32LE(1)) {
      const end = HEAD + rest.readUInt32LE(1)
      onMessage(rest[0], rest.subarray(HEAD, end))
      rest = rest.subarray(end)
    }
  })
}
