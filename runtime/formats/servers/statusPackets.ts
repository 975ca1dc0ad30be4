import { Channel } from './Channel.ts'
import { Json, Long, Short, String, VarInt } from './fieldTypes.ts'
import { Field, Packet } from './Packet.ts'

/** The first packet of every connection to a game server. */
@Packet('client', 0, 'handshake')
export class Handshake {
  @Field(VarInt) protocolVersion!: number
  @Field(String) serverAddress!: string
  @Field(Short) serverPort!: number
  /** Purpose of the connection: 1 for the status, 2 for playing. */
  @Field(VarInt) nextState!: number
}

@Packet('client', 0, 'status')
export class ServerQuery {}

@Packet('server', 0, 'status')
export class ServerStatus {
  @Field(Json) status?: unknown
}

@Packet('client', 1, 'status')
export class Ping {
  /** When the ping was sent, in ms since 1970. */
  @Field(Long) time = BigInt(Date.now())
}

/** The server's answer to a `Ping`, with the same time. */
@Packet('server', 1, 'status')
export class Pong {
  @Field(Long) ping!: bigint
}

export function createChannel(): Channel {
  const channel = new Channel()
  for (const type of [Handshake, ServerQuery, ServerStatus, Ping, Pong]) channel.registerPacketType(type)
  return channel
}
