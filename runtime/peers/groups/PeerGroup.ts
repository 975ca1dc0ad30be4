import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { Ajv } from 'ajv'
import { PEER_GROUP_SERVICE } from '../../network/services.ts'
import type { CommitPeerState, PeerHostCalls } from '../processContract.ts'
import { isToken } from '../links/tokens.ts'
import type { GroupMeeting } from './GroupMeeting.ts'
import { GroupSocket } from './GroupSocket.ts'

/** What the members of a group send each other. The service passes every message on to all the others. */
type GroupMessage =
  /** Somebody is new, or back: to all, or to one whom they have lost. They tell which connections they have. */
  | { type: 'hello'; from: string; to?: string; connections: string[] }
  /** One half of the two tokens that connect two members. */
  | { type: 'token'; from: string; to: string; token: string }

const memberId = { type: 'string', pattern: '^[0-9a-f]{40}$' }
const connections = { type: 'array', items: { type: 'string', maxLength: 64 }, maxItems: 256 }
const isGroupMessage = new Ajv({ discriminator: true }).compile<GroupMessage>({
  type: 'object',
  discriminator: { propertyName: 'type' },
  required: ['type', 'from'],
  oneOf: [
    { properties: { type: { const: 'hello' }, from: memberId, to: memberId, connections }, required: ['connections'] },
    { properties: { type: { const: 'token' }, from: memberId, to: memberId, token: { type: 'string', maxLength: 16_384 } }, required: ['to', 'token'] },
  ],
})

/** In characters. The longest that members send is a token. */
const MAX_MESSAGE_LENGTH = 32 * 1024

/** Between two tries to get back into the group: each pause is twice as long as the one before. */
const FIRST_PAUSE = 1000
const LONGEST_PAUSE = 10_000
/** Before a member who was lost is greeted: in an instant, the next connection would fail as well. */
const GREETING_PAUSE = 2000
/** How long a group that was lost is tried again. */
const PATIENCE = 5 * 60_000

/** An id that a launcher has made up. Chats put names, quotes and full stops around it. */
const CREATED_ID = /(?<![\w-])[\w-]{24}(?![\w-])/
/** Whoever knows it gets in. Chats take other signs than letters and digits for markup. */
const createId = () => randomBytes(12).toString('hex')

/** The group of players that this launcher has joined: all who are in it connect to each other. */
export class PeerGroup {
  /** Ends when the player leaves. */
  private membership?: AbortController
  private socket?: GroupSocket
  /** Members whom this launcher wants no more of. */
  private readonly unwanted = new Set<string>()

  /** @param getNetwork tells the proxy that holds at that moment */
  constructor(
    private readonly meeting: Pick<GroupMeeting, keyof GroupMeeting>,
    private readonly commit: CommitPeerState,
    private readonly getNetwork: PeerHostCalls['getNetwork'],
    private readonly service = PEER_GROUP_SERVICE,
  ) {}

  /** @param id empty for a new group */
  join(id: string) {
    this.leave()
    const { commit, service } = this
    commit('groupErrorSet', undefined)
    if (isToken(id)) return commit('groupErrorSet', 'isToken')
    if (!service) return commit('groupErrorSet', 'noService')
    const group = CREATED_ID.exec(id)?.[0] ?? (id.trim() || createId())
    commit('groupSet', { group, state: 'connecting' })
    this.membership = new AbortController()
    void this.stay(`${service.replace(/\/$/, '')}/${encodeURIComponent(group)}`, this.membership.signal)
  }

  /** The connections to its members stay. */
  leave() {
    if (!this.membership) return
    this.membership.abort()
    this.membership = undefined
    this.unwanted.clear()
    this.socket?.close()
    this.meeting.forgetAll()
    this.commit('groupSet', { group: '', state: 'closed' })
    this.commit('groupErrorSet', undefined)
  }

  /** Tells a member where this launcher can be found by now. */
  tell(member: string, token: string) {
    if (this.meeting.knows(member)) this.sendToken(member, token)
  }

  /** The connection to a member has ended. They connect anew if both are still in the group. */
  async greet(member: string) {
    const { membership } = this
    if (!membership || !this.meeting.knows(member)) return
    await setTimeout(GREETING_PAUSE)
    // The player may have ended the connection, of which the group only hears afterwards.
    if (!membership.signal.aborted && !this.unwanted.has(member)) this.sayHello(member)
  }

  /** Does not connect to a member again until the player joins anew, or connects to them by hand. */
  avoid(member: string) {
    if (this.membership) this.unwanted.add(member)
  }

  welcome(member: string) {
    this.unwanted.delete(member)
  }

  /** Keeps this launcher in the group until the player leaves, also when the line breaks. */
  private async stay(address: string, membership: AbortSignal) {
    const { commit } = this
    let pause = FIRST_PAUSE
    let lostAt: number | undefined
    while (true) {
      const openTime = await this.attend(address, membership)
      if (membership.aborted) return
      if (openTime > LONGEST_PAUSE) {
        pause = FIRST_PAUSE
        lostAt = undefined
      }
      if (openTime > 0) lostAt ??= performance.now()
      if (lostAt === undefined || performance.now() - lostAt > PATIENCE) {
        this.leave()
        return commit('groupErrorSet', lostAt ? 'lost' : 'unreachable')
      }
      commit('groupStateSet', 'connecting')
      commit('groupErrorSet', 'brokenOff')
      await setTimeout(pause, undefined, { signal: membership }).catch(() => {})
      pause = Math.min(2 * pause, LONGEST_PAUSE)
    }
  }

  /** Gives how long the connection to the service was open, in milliseconds; 0 when there was none. */
  private async attend(address: string, membership: AbortSignal): Promise<number> {
    const { commit, meeting } = this
    const network = await this.getNetwork()
    if (membership.aborted) return 0
    const socket = (this.socket = new GroupSocket(address, network))
    let openedAt = 0
    socket.on('open', () => {
      openedAt = performance.now()
      commit('groupStateSet', 'connected')
      commit('groupErrorSet', undefined)
      this.sayHello()
      meeting.seekAll()
    })
    socket.on('message', (text) => void this.receive(text).catch(() => {}))
    socket.on('ping', (ping) => commit('pingSet', { ping, timestamp: Date.now() }))
    await once(socket, 'close')
    return openedAt && performance.now() - openedAt
  }

  private async receive(text: string) {
    if (text.length > MAX_MESSAGE_LENGTH) return
    const message: unknown = JSON.parse(text)
    const { id } = this.meeting
    if (!isGroupMessage(message) || message.from === id || this.unwanted.has(message.from)) return
    const { from, to = id } = message
    if (to !== id) return
    const isHello = message.type === 'hello'
    this.sendToken(from, await (isHello ? this.meeting.meet(from, message.connections) : this.meeting.acceptToken(from, message.token)))
  }

  private sayHello(to?: string) {
    this.send({ type: 'hello', from: this.meeting.id, to, connections: this.meeting.listConnections() })
  }

  private sendToken(to: string, token: string | undefined) {
    if (token) this.send({ type: 'token', from: this.meeting.id, to, token })
  }

  private send(message: GroupMessage) {
    this.socket?.send(JSON.stringify(message))
  }
}
