import { SERVER_PORT } from '#shared/servers/serverPort'
import type { ServerStatus as ServerStatusRecord } from '#shared/servers/ServerStatus'
import type { Channel } from './Channel.ts'
import type { PacketType } from './Packet.ts'
import { createChannel, Handshake, Ping, Pong, ServerQuery, ServerStatus } from './statusPackets.ts'

interface QueryOptions {
  /** Timeout for connecting to the game server, in ms. Each attempt may take ten times as long. */
  timeout?: number
  /** Number of the game's protocol version that the launcher claims to speak. */
  protocol?: number
  /** Number of attempts to reach the game server after the first. */
  retryTimes?: number
}

const DEFAULT_TIMEOUT = 4000
/** The protocol number of the game's version 1.14.4. */
const DEFAULT_PROTOCOL = 498

/** Asks a game server for its status. Rejects with the error of the last attempt. */
export async function queryStatus(
  { host, port }: { host: string; port?: number },
  { timeout, protocol, retryTimes }: QueryOptions = {},
): Promise<ServerStatusRecord> {
  for (let retries = Number(retryTimes) || 0; ; retries--) {
    try {
      return await query(createChannel(), host, port || SERVER_PORT, timeout || DEFAULT_TIMEOUT, protocol || DEFAULT_PROTOCOL)
    } catch (error) {
      if (retries <= 0) throw error
    }
  }
}

/** Asks a game server once for its status. Always closes the channel, which must not have been used before. */
async function query(channel: Channel, host: string, port: number, timeout: number, protocol: number): Promise<ServerStatusRecord> {
  let deadline: NodeJS.Timeout | undefined
  const late = new Promise<never>((_resolve, reject) => {
    deadline = setTimeout(() => reject(new Error('Timeout')), 10 * timeout)
  })
  try {
    return await Promise.race([exchange(channel, host, port, timeout, protocol), late])
  } finally {
    clearTimeout(deadline)
    channel.connection.destroy()
  }
}

async function exchange(channel: Channel, host: string, port: number, timeout: number, protocol: number) {
  await channel.listen({ host, port, timeout })
  await channel.send(new Handshake(), { protocolVersion: protocol, serverAddress: host, serverPort: port, nextState: 1 })
  channel.state = 'status'
  const [, { status }] = await Promise.all([channel.send(new ServerQuery()), receive(channel, ServerStatus)])
  if (typeof status !== 'object' || !status) throw new Error('The server sent no status that can be read')

  const ping = new Ping()
  await Promise.all([channel.send(ping), receive(channel, Pong)])
  const time = Date.now() - Number(ping.time)
  await channel.disconnect()
  return { ...(status as ServerStatusRecord), ping: time }
}

/** Waits for the server's next packet of a type. Rejects if the connection ends before. */
function receive<Message extends object>(channel: Channel, type: PacketType<Message>): Promise<Message> {
  return new Promise((resolve, reject) => {
    channel.oncePacket(type, resolve)
    channel.once('error', reject)
    channel.connection.once('close', () => reject(new Error('The server closed the connection')))
  })
}
