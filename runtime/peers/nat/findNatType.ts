import { isOwnAddress } from './ownAddresses.ts'
import { askStunServer, OTHER_ADDRESS_AND_PORT, OTHER_PORT, withSocket, type StunServer } from './stun.ts'

/** How a router translates this machine's address, as the pages name it. */
type NatType = 'Blocked' | 'Open Internet' | 'Full Cone' | 'Restrict NAT' | 'Restrict Port NAT' | 'Symmetric NAT'

/** @param servers what servers outside have seen, all of them of the same port */
export async function findNatType(servers: StunServer[]): Promise<NatType> {
  const [first] = servers
  if (!first) return 'Blocked'
  if (isOwnAddress(first.mapped.address)) return 'Open Internet'
  // For each server another port: nobody else can know which one is for them.
  if (new Set(servers.map(({ mapped }) => mapped.port)).size > 1) return 'Symmetric NAT'
  const able = servers.find(({ hasOther }) => hasOther)
  if (!able) return 'Restrict Port NAT'
  // From a port that has asked nobody else yet, or the answer could come from where the router lets it in already.
  const [fromOtherAddress, fromOtherPort] = await withSocket((socket) =>
    Promise.all([OTHER_ADDRESS_AND_PORT, OTHER_PORT].map((change) => askStunServer(socket, able.server, change))),
  )
  if (fromOtherAddress) return 'Full Cone'
  return fromOtherPort ? 'Restrict NAT' : 'Restrict Port NAT'
}
