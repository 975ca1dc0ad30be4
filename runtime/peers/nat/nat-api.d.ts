declare module '@silentbot1/nat-api' {
  interface PortMapping {
    publicPort: number
    privatePort: number
    protocol: 'UDP' | 'TCP'
  }

  export default class NatApi {
    constructor(options: { description: string; /** In seconds. */ ttl: number })
    /** Also renews the mapping before its end. Answers whether a router made it. */
    map(mapping: PortMapping): Promise<boolean>
    unmap(mapping: PortMapping): Promise<boolean>
    /** Empty when no router tells. */
    externalIp(): Promise<string>
    /** Takes back every mapping. */
    destroy(): Promise<boolean>
  }
}

declare module '@silentbot1/nat-api/lib/upnp/index.js' {
  export default class UpnpClient {
    /** Fails when no router answers. The address is that of the router's description. */
    findGateway(): Promise<{ gateway: { url: string } }>
    destroy(): Promise<unknown>
  }
}
