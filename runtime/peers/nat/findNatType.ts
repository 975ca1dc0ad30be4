import { isOwnAddress } from './ownAddresses.ts'
import { askStunServer, OTHER_ADDRESS_AND_PORT, OTHER_PORT, withSocket, type StunServer } from './stun.ts'

/** How the user's router translates this machine's address, by the names that the pages know. */
type NatType = 'Blocked' | 'Open Internet' | 'Full Cone' | 'Restrict NAT' | 'Restrict Port NAT' | 'Symmetric NAT'

/**
 * Finds out how the router translates addresses.
 * @param servers answers of STUN servers, all of them to the same port
 */
export async function findNatType(servers: StunServer[]): Promise<NatType> {
  const [first] = servers
  if (!first) return 'Blocked'
  if (isOwnAddress(first.mapped.address)) return 'Open Internet'
  // The router uses another outside port for each server, so friends cannot know the port for them.
  if (new Set(servers.map(({ mapped }) => mapped.port)).size > 1) return 'Symmetric NAT'
  const able = servers.find(({ hasOther }) => hasOther)
  if (!able) return 'Restrict Port NAT'
  // The requests come from a new port. The router may let answers in to a port only because it was used before.
  const [fromOtherAddress, fromOtherPort] = await withSocket((socket) =>
    Promise.all([OTHER_ADDRESS_AND_PORT, OTHER_PORT].map((change) => askStunServer(socket, able.server, change))),
  )
  if (fromOtherAddress) return 'Full Cone'
  return fromOtherPort ? 'Restrict NAT' : 'Restrict Port NAT'
}
