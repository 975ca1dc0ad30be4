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

/** Time, in ms, after which the next address of a server is tried. With Node's default of 250 ms, a distant server seems unreachable. */
const ADDRESS_TIMEOUT = 850

interface ListenOptions {
  host: string
  port: number
  /** Timeout for connecting to the game server, in ms. */
  timeout?: number
  /** Whether the system checks if a silent connection still exists. A number is the delay before the first check, in ms. */
  keepalive?: boolean | number
}

/** Encodes and decodes the packets that one side, client or server, sends in one state of the protocol. */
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
 * A connection to a game server. Events: "listen" when it is established, "error" when it fails later, "send" for each message
 * that was sent, and "packet:" with the name of the type for each packet that arrives.
 */
export class Channel extends EventEmitter {
  /** State of the game's protocol. The code that uses the channel has to change it. */
  state: ProtocolState = 'handshake'
  readonly states: Record<Side, Record<ProtocolState, PacketCoders>> = { client: createTables(), server: createTables() }
  readonly connection = new Socket({ allowHalfOpen: false })
  readonly outbound: Stage<object, Uint8Array>
  readonly inbound: Stage<Uint8Array, Uint8Array>
  /** Whether the connection to the game server was established, and `disconnect` has not been called since. */
  listened = false
  readonly enableCompression = false
  readonly compressionThreshold = -1

  constructor() {
    super()
    // A connection can fail while no other listener is registered. Without any listener, the error would end the process.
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

  get ready(): boolean {
    return this.connection.readable && this.connection.writable && this.listened
  }

  listen({ host, port, timeout, keepalive }: ListenOptions): Promise<void> {
    const { connection } = this
    return new Promise((resolve, reject) => {
      // The socket's own timeout would begin anew with each step of connecting.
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
      connection.connect({ host, port, autoSelectFamilyAttemptTimeout: ADDRESS_TIMEOUT })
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
   * Sends a message to the game server, in the format for the current state.
   * @param skeleton properties that are copied to the message first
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

  /** Closes the connection, and waits until the game server has closed it too. */
  async disconnect() {
    if (!this.ready) return
    this.listened = false
    const closed = once(this.connection, 'close')
    this.connection.end()
    await closed
  }
}
