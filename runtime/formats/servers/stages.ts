import { unzipSync } from 'node:zlib'
import { ByteBuffer } from '../bytes/ByteBuffer.ts'
import { createReporter } from './createReporter.ts'
import { getPacketEvent, type PacketCoder, type PacketType, type Side } from './Packet.ts'

/** One of the steps between a connection to a game server and its packets, such as unpacking. Throws if it cannot continue. */
export abstract class Stage<Input, Output> {
  protected push: (output: Output) => void = () => {}

  abstract write(input: Input): void

  /**
   * Passes the results of this step on to another.
   * @returns the other step
   */
  pipe<Next extends { write(input: Output): unknown }>(next: Next): Next {
    this.push = (output) => void next.write(output)
    return next
  }
}

interface PacketTable {
  findCoderById(id: number, side: Side): PacketCoder | undefined
  getPacketId(packet: object, side: Side): number | undefined
}

export abstract class PacketEncoder extends Stage<object, Uint8Array> {
  constructor(private readonly packets: PacketTable) {
    super()
  }

  protected abstract writePacketId(buffer: ByteBuffer, id: number): void

  write(message: object) {
    const id = this.packets.getPacketId(message, 'client')
    const coder = id === undefined ? undefined : this.packets.findCoderById(id, 'client')
    if (id === undefined || !coder) {
      const text = JSON.stringify(message, (_name, value) => (typeof value === 'bigint' ? Number(value) : value))
      throw new Error(`Cannot find coder for message. ${text}`)
    }
    const buffer = new ByteBuffer()
    this.writePacketId(buffer, id)
    coder.encode(buffer, message)
    this.push(new Uint8Array(buffer.flip().toBuffer()))
  }
}

/** Writes the length of each packet before it, as the game's protocol requires. */
export abstract class PacketOutbound extends Stage<Uint8Array, Uint8Array> {
  /** @param channelWidth maximum number of bytes that are passed on at once */
  constructor(private readonly channelWidth = Number.MAX_SAFE_INTEGER) {
    super()
  }

  protected abstract writePacketLength(buffer: ByteBuffer, length: number): void

  write(packet: Uint8Array) {
    const buffer = new ByteBuffer()
    this.writePacketLength(buffer, packet.length)
    const frame = new Uint8Array(buffer.append(packet).flip().toBuffer())
    for (let start = 0; start < frame.length; start += this.channelWidth) {
      this.push(frame.subarray(start, start + this.channelWidth))
    }
  }
}

/** Splits the received bytes into packets. */
export abstract class PacketInBound extends Stage<Uint8Array, Uint8Array> {
  /** The part of the next packet that has arrived from the server. */
  readonly #held = new ByteBuffer(1024)

  /** Reads the length before a packet; undefined if it has not arrived completely. */
  protected abstract readPacketLength(buffer: ByteBuffer): number | undefined

  write(chunk: Uint8Array) {
    const held = this.#held
    held.append(chunk).flip()
    while (held.remaining() > 0) {
      const start = held.offset
      const length = this.readPacketLength(held)
      if (length === undefined || length > held.remaining()) {
        held.offset = start
        break
      }
      if (length > 0) this.push(new Uint8Array(held.readBytes(length).toBuffer(true)))
    }
    // The bytes of an incomplete packet are moved only once per chunk, because a chunk may contain thousands of packets.
    const rest = held.remaining()
    held.copyTo(held, 0).clear().skip(rest)
  }
}

/** Maximum unpacked size of a packet, in bytes. The game has the same limit. */
const MAX_PACKET_SIZE = 8 * 1024 * 1024

/** Unpacks the packets if the server compresses them. */
export class PacketDecompress extends Stage<Uint8Array, Uint8Array> {
  constructor(private readonly options: { readonly enableCompression: boolean; readonly compressionThreshold: number }) {
    super()
  }

  write(packet: Uint8Array) {
    if (!this.options.enableCompression) return this.push(packet)
    const buffer = ByteBuffer.wrap(packet)
    const length = buffer.readVarint32()
    const content = new Uint8Array(buffer.toBuffer())
    const isCompressed = length !== 0 && length >= this.options.compressionThreshold
    this.push(isCompressed ? unzipSync(content, { maxOutputLength: MAX_PACKET_SIZE }) : content)
  }
}

export abstract class PacketDecoder extends Stage<Uint8Array, object> {
  readonly #report = createReporter()

  constructor(private readonly packets: PacketTable) {
    super()
  }

  protected abstract readPacketId(buffer: ByteBuffer): number

  write(packet: Uint8Array) {
    const buffer = ByteBuffer.wrap(packet)
    const id = this.readPacketId(buffer)
    const coder = this.packets.findCoderById(id, 'server')
    if (coder) return this.push(coder.decode(buffer.slice()))
    const start = Buffer.from(buffer.toBuffer()).toString('hex', 0, 32)
    this.#report(`Unknown packet ${id} : ${start}${buffer.remaining() > 32 ? '…' : ''}.`)
  }
}

export class PacketEmitter extends Stage<object, never> {
  constructor(private readonly emit: (event: string, packet: object) => void) {
    super()
  }

  write(packet: object) {
    this.emit(getPacketEvent(packet.constructor as PacketType), packet)
  }
}
