import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { generate } from 'selfsigned'
import type { PeerKernel } from '#shared/services/PeerService'
import { LocalRelay } from '../nat/LocalRelay.ts'
import { BrowserLink, type BrowserLinkOptions } from './BrowserLink.ts'
import { LastingLink } from './LastingLink.ts'
import { NativeLink, type NativeLinkOptions } from './NativeLink.ts'
import type { PeerLink } from './PeerLink.ts'
import { WindowBrowser } from './WindowBrowser.ts'

/** Options of a connection to a friend. `iceServers` is a promise, so that servers and router are asked at the same time. */
type NewLink = Pick<NativeLinkOptions, 'id' | 'offer'> & Pick<BrowserLinkOptions, 'openPort'> & { iceServers: Promise<BrowserLinkOptions['iceServers']> }

/** Creates connections to friends by a native WebRTC library, or by the browser of the multiplayer window. */
export class Kernels {
  /** The WebRTC library; undefined on machines for which it has no binary. */
  private readonly library = import('node-datachannel').catch(() => undefined)
  private readonly certificate = generate([{ name: 'commonName', value: 'peer' }], { keyType: 'ec' })
  private browser?: Promise<WindowBrowser>
  /** Whether the native WebRTC library or the browser carries new connections. */
  preferred: PeerKernel = 'node-datachannel'

  /**
   * @param callBrowser asks the multiplayer window to connect to this WebSocket address
   * @param onLost called when the window has closed, and nothing else can carry new connections
   */
  constructor(
    private readonly callBrowser: (address: string) => void,
    private readonly onLost: () => void,
  ) {}

  async list(): Promise<PeerKernel[]> {
    return (await this.library) ? ['node-datachannel', 'webrtc'] : ['webrtc']
  }

  /** Checks that connections to friends can be created, and throws the reason if not. */
  async prepare() {
    if (!(await this.getLibrary())) await this.meetBrowser()
  }

  async createLink(options: NewLink): Promise<PeerLink> {
    return new LastingLink(await this.createCarrier(options))
  }

  private async createCarrier({ id, offer, iceServers, openPort }: NewLink): Promise<PeerLink> {
    const library = await this.getLibrary()
    if (!library) return new BrowserLink(await this.meetBrowser(), { offer, openPort, iceServers: await iceServers })
    const port = await findFreePort()
    const outside = openPort(port)
    const [certificate, servers] = await Promise.all([this.certificate, iceServers])
    const stunServers = servers.filter((server) => typeof server === 'string')
    const relays = await Promise.all(servers.filter((server) => typeof server !== 'string').map((server) => LocalRelay.start(server, port)))
    return new NativeLink(library, { id, offer, port, outside, certificate, stunServers, relays })
  }

  /** Returns the native WebRTC library; undefined if the browser has to carry new connections. */
  private async getLibrary() {
    return this.preferred === 'webrtc' ? undefined : this.library
  }

  private meetBrowser(): Promise<WindowBrowser> {
    this.browser ??= WindowBrowser.meet(this.callBrowser, () => void this.forgetBrowser()).catch((error) => {
      this.browser = undefined
      throw error
    })
    return this.browser
  }

  private async forgetBrowser() {
    this.browser = undefined
    if (!(await this.getLibrary())) this.onLost()
  }
}

/** Finds a UDP port for one connection to a friend. It stays the same in every attempt, so that the router can forward it. */
async function findFreePort(): Promise<number> {
  const socket = createSocket('udp4').bind(0)
  await once(socket, 'listening')
  const { port } = socket.address()
  socket.close()
  return port
}
