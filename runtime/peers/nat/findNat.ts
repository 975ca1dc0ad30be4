import { createSocket, type Socket } from 'node:dgram'
import { once } from 'node:events'
import { isOwnAddress } from './ownAddresses.ts'
import { askStunServer, OTHER_ADDRESS_AND_PORT, OTHER_PORT } from './stun.ts'

/** What the internet sees of this machine. */
export interface NatView {
  /** As the pages name it. */
  type: 'Blocked' | 'Open Internet' | 'Full Cone' | 'Restrict NAT' | 'Restrict Port NAT' | 'Symmetric NAT'
  /** The public addresses. */
  ips: string[]
  /** The servers that answered, the quickest first, with their times in milliseconds. */
  servers: [server: string, time: number][]
}

/** Asks servers outside how the router translates this machine's address. */
export async function findNat(servers: string[]): Promise<NatView> {
  const socket = createSocket('udp4')
  try {
    await once(socket.bind(0), 'listening')
    const answers = await Promise.all(servers.map(async (server) => ({ server, answer: await askStunServer(socket, server) })))
    const found = answers.flatMap(({ server, answer }) => (answer ? [{ server, ...answer }] : [])).sort((one, other) => one.time - other.time)
    return {
      type: await getType(socket, found),
      ips: [...new Set(found.map(({ mapped }) => mapped.address))],
      servers: found.map(({ server, time }) => [server, time]),
    }
  } finally {
    socket.close()
  }
}

async function getType(socket: Socket, found: ({ server: string } & NonNullable<Awaited<ReturnType<typeof askStunServer>>>)[]): Promise<NatView['type']> {
  const [first] = found
  if (!first) return 'Blocked'
  if (isOwnAddress(first.mapped.address)) return 'Open Internet'
  // For each server another port: nobody else can know which one is for them.
  if (new Set(found.map(({ mapped }) => mapped.port)).size > 1) return 'Symmetric NAT'
  const able = found.find(({ other }) => other)
  if (able && (await askStunServer(socket, able.server, OTHER_ADDRESS_AND_PORT))) return 'Full Cone'
  if (able && (await askStunServer(socket, able.server, OTHER_PORT))) return 'Restrict NAT'
  return 'Restrict Port NAT'
}
