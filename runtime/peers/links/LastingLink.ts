import { EventEmitter } from 'node:events'
import { Lane } from './Lane.ts'
import { CONTROL_CHANNEL, LANES, type PeerChannel, type PeerLink, type PeerLinkEvents } from './PeerLink.ts'

/** Delay before the connection to a friend closes, in ms, so that the last message is still sent. */
const FAREWELL_TIME = 100

/** A connection to a friend that is restored when it breaks, or when a machine gets another network address. */
export class LastingLink extends EventEmitter<PeerLinkEvents> implements PeerLink {
  readonly initiator: boolean
  /** One lane for data that must not wait, such as that of games, and one for files, which would delay it. */
  private readonly lanes = LANES.map(() => new Lane())
  private isClosed = false

  constructor(private readonly carrier: PeerLink) {
    super()
    this.initiator = carrier.initiator
    for (const name of ['description', 'signalingState', 'gatheringState', 'selected', 'moved', 'mistake', 'breach'] as const) {
      carrier.on(name, (...args: unknown[]) => void (this.emit as (name: string, ...args: unknown[]) => boolean)(name, ...args))
    }
    carrier.on('connectionState', (state) => this.follow(state))
    carrier.on('lost', () => {
      for (const lane of this.lanes) lane.pause()
    })
    carrier.on('channel', (channel) => {
      const lane = this.lanes[LANES.indexOf(channel.getLabel())]
      if (lane) lane.use(channel)
      else this.emit('breach', 'it opened a channel for nothing')
    })
    for (const lane of this.lanes) {
      lane.on('channel', (channel) => this.emit('channel', channel))
      lane.on('farewell', () => this.follow('closed'))
      lane.on('breach', (reason) => this.emit('breach', reason))
    }
    this.lanes[1]!.on('arrived', (count) => this.emit('filesArrived', count))
    if (this.initiator) this.lanes[0]!.on('open', () => this.emit('channel', this.openChannel(CONTROL_CHANNEL)))
  }

  get certificate() {
    return this.carrier.certificate
  }

  start() {
    this.carrier.start()
  }

  acceptAnswer(description: string) {
    this.carrier.acceptAnswer(description)
  }

  openChannel(label: string, canWait = false): PeerChannel {
    return this.lanes[canWait ? 1 : 0]!.openChannel(label)
  }

  learn(description: string) {
    this.carrier.learn(description)
  }

  renew() {
    this.carrier.renew()
  }

  close() {
    if (this.isClosed) return
    this.isClosed = true
    for (const lane of this.lanes) lane.end()
    setTimeout(() => this.carrier.close(), FAREWELL_TIME)
  }

  private follow(state: string) {
    if (this.isClosed) return
    if (state === 'closed' || state === 'failed') {
      this.isClosed = true
      this.carrier.close()
      for (const lane of this.lanes) lane.end()
    }
    this.emit('connectionState', state)
  }
}
