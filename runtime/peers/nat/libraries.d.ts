declare module '@silentbot1/nat-api/lib/upnp/index.js' {
  export default class UpnpClient {
    /**
     * Fails when no router answers.
     * @returns the address of the router's description, and the one of this machine in the router's network
     */
    findGateway(): Promise<{ gateway: { url: string }; address: string }>
    destroy(): Promise<unknown>
  }
}

declare module 'default-gateway' {
  /** Fails where there is none. */
  export function gateway4async(): Promise<{ gateway: string }>
}
