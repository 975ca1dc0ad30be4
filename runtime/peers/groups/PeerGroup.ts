import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { Ajv } from 'ajv'
import { PEER_GROUP_SERVICE } from '../../network/services.ts'
import type { CommitPeerState, PeerHostCalls } from '../processContract.ts'
import { isToken } from '../links/tokens.ts'
import type { GroupMeeting } from './GroupMeeting.ts'
import { GroupSocket } from './GroupSocket.ts'

/** Messages between the members of a group. The service sends each message to all other members. */
type GroupMessage =
  /** Sent by a member that joins or comes back, with the ids of its connections. With `to`, it asks that member to connect again. */
  | { type: 'hello'; from: string; to?: string; connections: string[] }
  /** A member's offer or answer, by which another member connects to it. */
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

/** Maximum length of a message between members of a group, in characters. The longest contains a token. */
const MAX_MESSAGE_LENGTH = 32 * 1024

/** Pause before the first attempt to connect to the group service again, in ms. It doubles with each attempt, up to a maximum. */
const FIRST_PAUSE = 1000
const LONGEST_PAUSE = 10_000
/** Delay before connecting again to a member whose connection has ended, in ms. An immediate attempt would fail as well. */
const GREETING_PAUSE = 2000
/** How long the launcher tries to reach the group service again, in ms. Then it leaves the group. */
const PATIENCE = 5 * 60_000

/** Finds the id of a group in pasted text: chats put names, quotes and full stops around it. */
const CREATED_ID = /(?<![\w-])[\w-]{24}(?![\w-])/
/** Creates a random id, the only protection of a group. Chats take other characters than letters and digits for markup. */
const createId = () => randomBytes(12).toString('hex')

/** The group of players that this launcher has joined. All its members connect to each other. */
export class PeerGroup {
  /** Aborted when the user leaves the group. */
  private membership?: AbortController
  private socket?: GroupSocket
  /** Ids of members with whom this launcher has ended the connection. It does not connect to them again. */
  private readonly unwanted = new Set<string>()

  constructor(
    private readonly meeting: Pick<GroupMeeting, keyof GroupMeeting>,
    private readonly commit: CommitPeerState,
    private readonly getNetwork: PeerHostCalls['getNetwork'],
    private readonly service = PEER_GROUP_SERVICE,
  ) {}

  /**
   * Joins a group of players.
   * @param id empty for a new group
   */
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

  /** Leaves the group, but keeps the connections to its members. */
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

  /** Sends a member of the group a token with this machine's new network addresses. */
  tell(member: string, token: string) {
    if (this.meeting.knows(member)) this.sendToken(member, token)
  }

  /** Called when the connection to a member of the group has ended. Both launchers connect again if they are still in the group. */
  async greet(member: string) {
    const { membership } = this
    if (!membership || !this.meeting.knows(member)) return
    await setTimeout(GREETING_PAUSE)
    // The user may have disconnected the member during the pause.
    if (!membership.signal.aborted && !this.unwanted.has(member)) this.sayHello(member)
  }

  /** Does not connect to a member again until the user joins a group, or connects to the member by tokens. */
  avoid(member: string) {
    if (this.membership) this.unwanted.add(member)
  }

  welcome(member: string) {
    this.unwanted.delete(member)
  }

  /** Keeps this launcher in the group until the user leaves it, or the group service has been away for `PATIENCE`. */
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

  /** Stays connected to the group service until the connection ends. Returns how long it was open, in ms; 0 if it never was. */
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
