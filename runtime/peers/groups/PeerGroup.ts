import { randomBytes } from 'node:crypto'
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { Ajv } from 'ajv'
import { ping, WebSocket } from 'undici'
import { PEER_GROUP_SERVICE } from '../../network/services.ts'
import type { CommitPeerState } from '../processContract.ts'
import type { GroupMeeting } from './GroupMeeting.ts'

/** What the members of a group send each other. The service passes every message on to all the others. */
type GroupMessage =
  /** Somebody is new. */
  | { type: 'hello'; from: string }
  /** One half of the two tokens that connect two members. */
  | { type: 'token'; from: string; to: string; token: string }

const memberId = { type: 'string', pattern: '^[0-9a-f]{40}$' }
const isGroupMessage = new Ajv({ discriminator: true }).compile<GroupMessage>({
  type: 'object',
  discriminator: { propertyName: 'type' },
  required: ['type', 'from'],
  oneOf: [
    { properties: { type: { const: 'hello' }, from: memberId } },
    { properties: { type: { const: 'token' }, from: memberId, to: memberId, token: { type: 'string', maxLength: 16_384 } }, required: ['to', 'token'] },
  ],
})

const PING_INTERVAL = 5000
const PONGS = 'undici:websocket:pong'

/** The group of players that this launcher has joined: all who are in it connect to each other. */
export class PeerGroup {
  private socket?: WebSocket
  private pingedAt = 0
  private timer?: NodeJS.Timeout

  constructor(
    private readonly meeting: Pick<GroupMeeting, keyof GroupMeeting>,
    private readonly commit: CommitPeerState,
    private readonly service = PEER_GROUP_SERVICE,
  ) {}

  /** @param id empty for a new group */
  join(id: string) {
    this.leave()
    const { commit, service, meeting } = this
    commit('groupErrorSet', undefined)
    if (!service) {
      return commit('groupErrorSet', 'This build of the launcher has no service for groups. Use Manually Connect instead.')
    }
    // Whoever knows it gets in.
    const group = id.trim() || randomBytes(18).toString('base64url')
    const socket = new WebSocket(`${service.replace(/\/$/, '')}/${encodeURIComponent(group)}`)
    this.socket = socket
    commit('groupSet', { group, state: 'connecting' })
    socket.addEventListener('open', () => {
      commit('groupStateSet', 'connected')
      this.send({ type: 'hello', from: meeting.id })
      subscribe(PONGS, this.notePong)
      this.timer = setInterval(() => this.measure(), PING_INTERVAL)
      this.measure()
    })
    socket.addEventListener('message', ({ data }) => void this.receive(data).catch(() => {}))
    socket.addEventListener('close', () => {
      if (socket !== this.socket) return
      this.leave()
      commit('groupErrorSet', 'The service for groups cannot be reached. Try again later, or use Manually Connect.')
    })
  }

  /** The connections to its members stay. */
  leave() {
    const { socket } = this
    if (!socket) return
    this.socket = undefined
    clearInterval(this.timer)
    unsubscribe(PONGS, this.notePong)
    socket.close()
    void this.meeting.forgetAll().catch(() => {})
    this.commit('groupSet', { group: '', state: 'closed' })
  }

  private async receive(data: unknown) {
    const message: unknown = typeof data === 'string' && JSON.parse(data)
    const { id } = this.meeting
    if (!isGroupMessage(message) || message.from === id) return
    const { from } = message
    if (message.type === 'hello') this.sendToken(from, await this.meeting.createOffer(from))
    else if (message.to === id) this.sendToken(from, await this.meeting.acceptToken(from, message.token))
  }

  private sendToken(to: string, token: string | undefined) {
    if (token) this.send({ type: 'token', from: this.meeting.id, to, token })
  }

  private send(message: GroupMessage) {
    if (this.socket?.readyState === WebSocket.OPEN) this.socket.send(JSON.stringify(message))
  }

  private measure() {
    this.pingedAt = performance.now()
    if (this.socket?.readyState === WebSocket.OPEN) ping(this.socket)
  }

  private readonly notePong = () => {
    this.commit('pingSet', { ping: Math.max(1, Math.round(performance.now() - this.pingedAt)), timestamp: Date.now() })
  }
}
