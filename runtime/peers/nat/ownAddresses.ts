import { networkInterfaces } from 'node:os'

/** Every address of this machine. */
function getOwnAddresses(): string[] {
  return Object.values(networkInterfaces()).flatMap((addresses) => (addresses ?? []).map(({ address }) => address))
}

/** Whether somebody on this machine speaks. */
export function isOwnAddress(address = ''): boolean {
  // The form in which a socket for both kinds of addresses names those of the older kind.
  return getOwnAddresses().includes(address.replace(/^::ffff:/, ''))
}
