import type { NatDeviceInfo } from '#shared/state/PeerState'
import { inTime } from './inTime.ts'
import { mapPortByPmp } from './natPmp.ts'
import type { Endpoint } from './stun.ts'
import { describeRouter, mapPortByUpnp, unmapPortByUpnp } from './upnp.ts'

/** Timeout for the router's answer, in ms. Most answer at once or never. */
const TIMEOUT = 4000
/** Timeout for closing all ports of the router, in ms. The launcher waits for it when it quits. */
const END_TIMEOUT = 2000
/** How long the router keeps a port open, in seconds. After a crash of the launcher, it closes the port itself. */
const LEASE = 1200

/** A port that the router forwards to this machine. */
interface Mapping {
  outside: Endpoint
  remove(): Promise<unknown>
}

interface OpenPort {
  mapping: Promise<Mapping | undefined>
  renewal: NodeJS.Timeout
}

/** Opens and closes ports of the user's internet router, so that friends can connect to this machine. */
export class Router {
  private readonly openPorts = new Map<number, OpenPort>()
  private allClosed: Promise<unknown> = Promise.resolve()

  /** Makes a UDP port reachable from the internet. Returns its outside address; undefined if the router refuses. */
  async open(port: number): Promise<Endpoint | undefined> {
    const renewal = setInterval(() => void (open.mapping = map(port)), (LEASE / 2) * 1000)
    const open: OpenPort = { mapping: map(port), renewal }
    this.openPorts.set(port, open)
    return (await inTime(open.mapping, TIMEOUT))?.outside
  }

  async close(port: number) {
    const open = this.openPorts.get(port)
    if (!open) return
    this.openPorts.delete(port)
    clearInterval(open.renewal)
    // The router may still be opening the port, so it is closed afterwards.
    const closed = open.mapping.then((mapping) => mapping?.remove()).catch(() => {})
    this.allClosed = Promise.all([this.allClosed, closed])
    await closed
  }

  async describe(): Promise<NatDeviceInfo | undefined> {
    return inTime(describeRouter(), TIMEOUT)
  }

  async end() {
    for (const port of this.openPorts.keys()) void this.close(port)
    await inTime(this.allClosed, END_TIMEOUT)
  }
}

/** Asks the router to forward a port, by NAT-PMP or else by UPnP. Returns undefined if neither works. */
async function map(port: number): Promise<Mapping | undefined> {
  const byPmp = await mapPortByPmp(port, LEASE).catch(() => undefined)
  if (byPmp) return { outside: byPmp, remove: () => mapPortByPmp(port, 0) }
  const byUpnp = await mapPortByUpnp(port, LEASE).catch(() => undefined)
  return byUpnp && { outside: byUpnp, remove: () => unmapPortByUpnp(port) }
}
