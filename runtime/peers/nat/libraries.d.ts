declare module 'default-gateway' {
  /** Returns the address of the router that leads to the internet. Rejects if there is none. */
  export function gateway4async(): Promise<{ gateway: string }>
}
