import type { NatDeviceInfo } from '#shared/state/PeerState'
import { inTime } from './inTime.ts'
import { mapPortByPmp } from './natPmp.ts'
import type { Endpoint } from './stun.ts'
import { describeRouter, mapPortByUpnp, unmapPortByUpnp } from './upnp.ts'

/** Most routers answer at once or never, and not to have one that can be asked is no failure. */
const TIMEOUT = 4000
/** The launcher waits for the end of this. */
const END_TIMEOUT = 2000
/** In seconds. When nobody is left to close a port, the router does it. */
const LEASE = 1200

/** What the router has agreed to. */
interface Mapping {
  /** Where others reach the port. */
  outside: Endpoint
  remove(): Promise<unknown>
}

interface OpenPort {
  mapping: Promise<Mapping | undefined>
  renewal: NodeJS.Timeout
}

/** The router of the local network, if it can be asked to let friends in. */
export class Router {
  private readonly openPorts = new Map<number, OpenPort>()
  private allClosed: Promise<unknown> = Promise.resolve()

  /** Lets the internet reach a UDP port of this machine. Gives where, or nothing when the router does not do it. */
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
    // The router may still be at it.
    const closed = open.mapping.then((mapping) => mapping?.remove()).catch(() => {})
    this.allClosed = Promise.all([this.allClosed, closed])
    await closed
  }

  /** What the router says of itself. */
  async describe(): Promise<NatDeviceInfo | undefined> {
    return inTime(describeRouter(), TIMEOUT)
  }

  /** Takes back what was opened. */
  async end() {
    for (const port of this.openPorts.keys()) void this.close(port)
    await inTime(this.allClosed, END_TIMEOUT)
  }
}

/** Gives nothing when the router does neither of the two ways. */
async function map(port: number): Promise<Mapping | undefined> {
  const byPmp = await mapPortByPmp(port, LEASE).catch(() => undefined)
  if (byPmp) return { outside: byPmp, remove: () => mapPortByPmp(port, 0) }
  const byUpnp = await mapPortByUpnp(port, LEASE).catch(() => undefined)
  return byUpnp && { outside: byUpnp, remove: () => unmapPortByUpnp(port) }
}
