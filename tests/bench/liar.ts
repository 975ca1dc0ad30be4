import { randomBytes } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { WebSocket } from 'ws'
import { Kernels } from '#runtime/peers/links/Kernels'
import { Lane } from '#runtime/peers/links/Lane'
import { CONTROL_CHANNEL, type PeerChannel, type PeerLink, trySend } from '#runtime/peers/links/PeerLink'
import { readToken, writeToken } from '#runtime/peers/links/tokens'

// A malicious player's launcher. The benchmark tells it which attack to run.

export interface Order {
  lie: string
  /** Connection token of the attacked launcher. */
  token: string
  group: string
}

interface Liar {
  link: PeerLink
  say(message: object): void
}

const REMOTE_ID = randomBytes(20).toString('hex')
const SHARING = { type: 'sharing', isSharing: true }
const sha1 = 'b'.repeat(40)
const kernels = new Kernels(
  () => {},
  () => {},
)
/** Channels of the attacker. Referenced here, as the WebRTC library closes garbage-collected ones. */
const held: PeerChannel[] = []

/** Repeats an attack endlessly: `times` times at once, and again after a `pause`, in ms. */
const forever =
  (work: (count: number) => void, pause = 0, times = 50) =>
  async () => {
    for (let count = 0; ; await sleep(pause)) for (let index = 0; index < times; index++) work(count++)
  }

const open = ({ link }: Liar, request: object | string) => {
  const channel = link.openChannel(typeof request === 'string' ? request : JSON.stringify(request))
  held.push(channel)
  return channel
}

/** An attack with a manipulated list of shared files. */
const share = (createList: () => string) => ({
  begin: ({ say }: Liar) => say(SHARING),
  serve(channel: PeerChannel) {
    const list = Buffer.from(createList())
    for (let start = 0; start < list.length; start += 60_000) channel.sendMessageBinary(list.subarray(start, start + 60_000))
    channel.sendMessage('end')
  },
})
const createList = (paths: string[], name = 'Trap') =>
  JSON.stringify({ name, description: '', runtime: { minecraft: '1.20.1' }, files: paths.map((path) => ({ path, size: 1, hashes: { sha1 } })) })
const repeat = (count: number, create: (index: number) => string) => Array.from({ length: count }, (_, index) => create(index))

interface Lie {
  begin(liar: Liar): unknown
  serve?(channel: PeerChannel): void
  /** Whether the attacker never confirms received data. */
  isSilent?: boolean
}

const player = (name: string) => ({ type: 'hello', remoteId: REMOTE_ID, player: { id: '', name, avatar: '', textures: { SKIN: { url: '' } } } })
const lies: Record<string, Lie> = {
  'asks with long labels and confirms nothing': {
    isSilent: true,
    begin: (liar) => forever((count) => open(liar, JSON.stringify({ type: 'manifest', text: `${count}`.padEnd(15_000) })))(),
  },
  'asks for the largest file and takes nothing': {
    isSilent: true,
    begin: (liar) => forever(() => open(liar, { type: 'file', path: 'mods/large.jar', first: 0, last: 99_999_999 }), 20, 2)(),
  },
  'shares names of dots': share(() => createList(repeat(1900, (index) => `mods/${'.'.repeat(4000)}${index}`))),
  'shares very deep folders': share(() => createList(repeat(1000, (index) => `config/${'a/'.repeat(2000)}${index}`))),
  'shares a game with a name of dots': share(() => createList([], '.'.repeat(100_000))),
  'shares the longest list that is allowed': share(() => createList(repeat(70_000, (index) => `config/${'a'.repeat(60)}/${index}.txt`))),
  'shares mere brackets': share(() => '['.repeat(12_000_000)),
  'shares anew without end': {
    ...share(() => createList(repeat(20_000, (index) => `config/${index}`))),
    begin: ({ say }) => forever(() => say(SHARING), 50, 2)(),
  },
  'shares a list that never ends': { begin: ({ say }) => say(SHARING), serve: (channel) => void forever(() => trySend(channel, ' '), 10, 1)() },
  'changes its name all the time': { begin: ({ say }) => forever((count) => say(player(`Liar ${count}`)), 20, 1)() },
  'forwards other ports all the time': { begin: ({ say }) => forever((count) => say({ type: 'ports', ports: [[30_000 + (count % 9000), 1]] }), 20, 1)() },
  'opens worlds all the time': { begin: ({ say }) => forever((count) => say({ type: 'game', port: 30_000 + (count % 9000), text: 'x'.repeat(250) }), 20, 1)() },
  'sends messages of one byte': {
    begin: (liar) => ((channel) => forever(() => channel.sendMessageBinary(Buffer.alloc(1)), 0, 2000)())(open(liar, { type: 'manifest' })),
  },
  'sends bytes that nobody reads': {
    begin: (liar) => ((channel) => forever(() => channel.sendMessageBinary(Buffer.alloc(60_000)))())(open(liar, { type: 'manifest' })),
  },
  'opens and closes channels': { begin: (liar) => forever(() => open(liar, { type: 'file', path: 'options.txt', first: 0, last: 0 }).close(), 1, 20)() },
}

/** Attacks through the server of a group of players. They need no connection to the attacked player. */
const groupLies: Record<string, (heard: any[], offer: string, count: number) => object | undefined> = {
  'invents members who want in': (heard, offer) =>
    heard[0] && { type: 'token', from: randomBytes(20).toString('hex'), to: heard[0].from, token: rename(offer, randomBytes(8).toString('hex')) },
  'greets all the time as each member': (heard, _offer, count) => {
    const from = heard[count % heard.length]?.from
    return from && { type: 'hello', from, connections: repeat(256, () => randomBytes(32).toString('hex')) }
  },
  'tells in the name of others of moves': (heard, offer, count) => {
    const { from, connections = [] } = heard[count % heard.length] ?? {}
    const { type, description } = readToken(offer)
    const moved = description.replace(/a=end-of-candidates|$/, `a=candidate:1 1 UDP 99999999999 127.0.0.1 9 typ host\r\n$&`)
    return (
      connections[0] && {
        type: 'token',
        from,
        to: heard.find((other) => other.from !== from)?.from,
        token: writeToken({ type, id: connections[0], description: moved }),
      }
    )
  },
}
const rename = (token: string, id: string) => writeToken({ ...readToken(token), id })

export const LIES = [...Object.keys(lies), ...Object.keys(groupLies)]

async function lieToGroup(lie: string, { group, token }: Order) {
  const socket = new WebSocket(group)
  const heard: any[] = []
  socket.on('message', (text) => {
    const message = JSON.parse(`${text}`)
    if (message.type === 'hello') heard.push(message)
  })
  await new Promise((resolve) => socket.on('open', resolve))
  await forever(
    (count) => {
      const message = groupLies[lie]!(heard, token, count)
      if (message) socket.send(JSON.stringify(message))
    },
    10,
    2,
  )()
}

async function lieToFriend(lie: string, { token }: Order) {
  const { begin, serve, isSilent } = lies[lie]!
  const { id, description: offer } = readToken(token)
  const link = await kernels.createLink({ id, offer, iceServers: Promise.resolve([]), openPort: async () => undefined })
  link.once('description', (description) => process.send!(writeToken({ type: 'answer', id, description })))
  link.on('channel', (channel) => {
    held.push(channel)
    if (channel.getLabel() !== CONTROL_CHANNEL) return serve?.(channel)
    const say = (message: object) => trySend(channel, JSON.stringify(message))
    channel.onMessage((text) => {
      const message = JSON.parse(`${text}`)
      if (message.type === 'ping') say({ ...message, type: 'pong' })
    })
    channel.onOpen(() => {
      say(player('Liar'))
      if (isSilent) (Lane.prototype as any).confirm = () => {}
      begin({ link, say })
    })
  })
  link.start()
}

if (process.send) {
  // Ignores errors: once the attacked launcher has closed the connection, this process idles until its end.
  process.on('unhandledRejection', () => {})
  process.on('uncaughtException', () => {})
  process.on('message', (order: Order) => void (order.lie in lies ? lieToFriend : lieToGroup)(order.lie, order))
  process.send('ready')
}
