import { networkInterfaces } from 'node:os'

function getOwnAddresses(): string[] {
  return Object.values(networkInterfaces()).flatMap((addresses) => (addresses ?? []).map(({ address }) => address))
}

export function isOwnAddress(address = ''): boolean {
  // Sockets for both IPv6 and IPv4 put "::ffff:" before IPv4 addresses.
  return getOwnAddresses().includes(address.replace(/^::ffff:/, ''))
}
