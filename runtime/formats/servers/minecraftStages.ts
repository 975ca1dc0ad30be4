/*
 * Fills in how the game writes packet ids and lengths, which the general stages leave open.
 */
import type { ByteBuffer } from '../bytes/ByteBuffer.ts'
import { PacketDecoder, PacketEncoder, PacketInBound, PacketOutbound } from './stages.ts'

/** Maximum number of bytes in which a packet's length is written. The game has the same limit. */
const MAX_LENGTH_SIZE = 3

export class MinecraftPacketEncoder extends PacketEncoder {
  protected writePacketId(buffer: ByteBuffer, id: number) {
    // One byte equals the variable-length form that the decoder reads, as long as the id is at
    // most 127.
    buffer.writeInt8(id)
  }
}

export class MinecraftPacketOutbound extends PacketOutbound {
  protected writePacketLength(buffer: ByteBuffer, length: number) {
    buffer.writeVarint32(length)
  }
}

export class MinecraftPacketInBound extends PacketInBound {
  protected readPacketLength(buffer: ByteBuffer) {
    for (let size = 1; size <= Math.min(MAX_LENGTH_SIZE, buffer.remaining()); size++) {
      // A byte below 0x80 is the last of the length: `ac 02` ends at the second byte and gives 44
      // + 2 * 128 = 300.
      if (buffer.readUint8(buffer.offset + size - 1) < 0x80) return buffer.readVarint32()
    }
    // The length is still incomplete, so nothing is consumed until more bytes arrive.
    if (buffer.remaining() < MAX_LENGTH_SIZE) return undefined
    throw new RangeError('The server does not speak the protocol of the game: it announces a packet that is too long')
  }
}

export class MinecraftPacketDecoder extends PacketDecoder {
  protected readPacketId(buffer: ByteBuffer) {
    return buffer.readVarint32()
  }
}
