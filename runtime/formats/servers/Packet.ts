import type { ByteBuffer } from '../bytes/ByteBuffer.ts'
import { createReporter } from './createReporter.ts'
import type { FieldType } from './fieldTypes.ts'

/** The sender of a packet. The launcher is the client. */
export type Side = 'client' | 'server'
/** The state of a connection to a game server. The ids of packets depend on it. */
export type ProtocolState = 'handshake' | 'login' | 'status' | 'play'

export interface PacketCoder {
  encode(buffer: ByteBuffer, packet: object): void
  decode(buffer: ByteBuffer): object
}

export interface PacketDescriptor {
  id: number
  name: string
  side: Side
  state: ProtocolState
  coder: PacketCoder
}

/** Key under which the class of a packet type has its fields, in the order of the protocol. */
const PacketFieldsMetadata = Symbol('PacketFieldsMetadata')
export const PacketMetadata = Symbol('PacketMetadata')

interface PacketField {
  name: string
  type: FieldType<any>
}

export interface PacketType<Message extends object = object> {
  new (): Message
  [PacketFieldsMetadata]?: PacketField[]
  [PacketMetadata]?: PacketDescriptor
}

/** Declares the next field in a packet of the game's protocol. */
export function Field(type: FieldType<any>) {
  return (prototype: object, name: string) => {
    const packet = prototype.constructor as PacketType
    packet[PacketFieldsMetadata] = [...(packet[PacketFieldsMetadata] ?? []), { name, type }]
  }
}

/** Declares a class with fields as a packet type of the game's protocol. */
export function Packet(side: Side, id: number, state: ProtocolState, name = '') {
  return (type: PacketType) => {
    const descriptor = { id, side, state, name: name || type.name }
    type[PacketMetadata] = { ...descriptor, coder: createCoder(type, descriptor) }
  }
}

export function getPacketDescriptor(type: PacketType): PacketDescriptor {
  const descriptor = type[PacketMetadata]
  if (!descriptor) throw new TypeError(`${type.name} is not declared as a packet`)
  return descriptor
}

/** The event that a channel emits for packets of this type. */
export const getPacketEvent = (type: PacketType) => `packet:${getPacketDescriptor(type).name}`

function createCoder(type: PacketType, { id, name: packetName }: { id: number; name: string }): PacketCoder {
  const fields = type[PacketFieldsMetadata] ?? []
  const report = createReporter()
  return {
    encode(buffer, packet) {
      for (const { name, type } of fields) type.encode(buffer, (packet as any)[name])
    },
    decode(buffer) {
      const packet = new type()
      for (const { name, type } of fields) {
        try {
          Object.assign(packet, { [name]: type.decode(buffer) })
        } catch (error) {
          // One field of the packet could not be read. The other fields may still be of use.
          report(`Exception during reciving packet [${id}]${packetName}`, error)
        }
      }
      return packet
    },
  }
}
