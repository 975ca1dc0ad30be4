import { EventEmitter, once } from 'node:events'
import { Socket } from 'node:net'
import { MinecraftPacketDecoder, MinecraftPacketEncoder, MinecraftPacketInBound, MinecraftPacketOutbound } from './minecraftStages.ts'
import {
  getPacketDescriptor,
  getPacketEvent,
  PacketMetadata,
  type PacketCoder,
  type PacketDescriptor,
  type PacketType,
  type ProtocolState,
  type Side,
} from './Packet.ts'
import { PacketDecompress, PacketEmitter, type Stage } from './stages.ts'

interface ListenOptions {
  host: string
  port: number
  /** How long making the connection may take, in milliseconds. */
  timeout?: number
  /** Whether the system looks after a silent connection; a number is the time until it begins, in milliseconds. */
  keepalive?: boolean | number
}

/** The packets of one side in one state. */
class PacketCoders {
  readonly packetIdCoders = new Map<number, PacketCoder>()
  readonly packetNameToId = new Map<string, number>()
}

const createTables = (): Record<ProtocolState, PacketCoders> => ({
  handshake: new PacketCoders(),
  login: new PacketCoders(),
  status: new PacketCoders(),
  play: new PacketCoders(),
})

/**
 * One connection to a game server. Its events: "listen" when it is made, "error" when it fails later, "send" with each
 * message that was sent, and "packet:" with the name of its type for each packet that arrives.
 */
export class Channel extends EventEmitter {
  /** Whoever uses the channel moves it on. */
  state: ProtocolState = 'handshake'
  readonly states: Record<Side, Record<ProtocolState, PacketCoders>> = { client: createTables(), server: createTables() }
  readonly connection = new Socket({ allowHalfOpen: false })
  readonly outbound: Stage<object, Uint8Array>
  readonly inbound: Stage<Uint8Array, Uint8Array>
  /** Whether the connection was made and nobody has ended it here. */
  listened = false
  readonly enableCompression = false
  readonly compressionThreshold = -1

  constructor() {
    super()
    // A connection can fail when nobody waits for anything; that must not end the program.
    this.on('error', () => {})
    this.outbound = new MinecraftPacketEncoder(this)
    this.outbound.pipe(new MinecraftPacketOutbound()).pipe(this.connection)
    this.inbound = new MinecraftPacketInBound()
    this.inbound
      .pipe(new PacketDecompress(this))
      .pipe(new MinecraftPacketDecoder(this))
      .pipe(new PacketEmitter((event, packet) => this.emit(event, packet)))
  }

  registerPacketType(type: PacketType) {
    this.registerPacket(getPacketDescriptor(type))
  }

  registerPacket({ side, state, id, name, coder }: PacketDescriptor) {
    const { packetIdCoders, packetNameToId } = this.states[side][state]
    packetIdCoders.set(id, coder)
    packetNameToId.set(name, id)
  }

  findCoderById(id: number, side: Side): PacketCoder | undefined {
    return this.states[side][this.state].packetIdCoders.get(id)
  }

  getPacketId(packet: object, side: Side): number | undefined {
    const descriptor = (packet.constructor as PacketType)[PacketMetadata]
    return descriptor && this.states[side][this.state].packetNameToId.get(descriptor.name)
  }

  /** Whether packets can be sent and can arrive. */
  get ready(): boolean {
    return this.connection.readable && this.connection.writable && this.listened
  }

  /** Makes the connection. */
  listen({ host, port, timeout, keepalive }: ListenOptions): Promise<void> {
    const { connection } = this
    return new Promise((resolve, reject) => {
      // The socket's own limit begins anew with every step on the way.
      const timer = timeout && setTimeout(() => connection.destroy(new Error('Connection timeout.')), timeout)
      connection.once('close', () => clearTimeout(timer))
      connection.once('error', reject)
      connection.once('connect', () => {
        clearTimeout(timer)
        connection.off('error', reject).on('error', (error) => this.emit('error', error))
        this.listened = true
        this.emit('listen')
        resolve()
      })
      connection.on('data', (chunk) => this.#receive(chunk))
      if (keepalive) connection.setKeepAlive(true, keepalive === true ? 3500 : keepalive)
      connection.connect({ host, port })
    })
  }

  #receive(chunk: Buffer) {
    try {
      this.inbound.write(chunk)
    } catch (error) {
      this.connection.destroy(error as Error)
    }
  }

  /**
   * Sends a message in the form that it has in the current state.
   * @param skeleton members that the message takes over before
   */
  send<Message extends object>(message: Message, skeleton?: Partial<Message>): Promise<void> {
    if (!this.connection.writable) throw new Error("Cannot write if the connection isn't writable!")
    return this.#write(Object.assign(message, skeleton))
  }

  async #write(message: object) {
    this.outbound.write(message)
    this.emit('send', message)
  }

  onPacket<Message extends object>(type: PacketType<Message>, listener: (packet: Message) => void): this {
    return this.on(getPacketEvent(type), listener)
  }

  oncePacket<Message extends object>(type: PacketType<Message>, listener: (packet: Message) => void): this {
    return this.once(getPacketEvent(type), listener)
  }

  /** Ends the connection and waits until the server has done so too. */
  async disconnect() {
    if (!this.ready) return
    this.listened = false
    const closed = once(this.connection, 'close')
    this.connection.end()
    await closed
  }
}
