declare module 'default-gateway' {
  /** Fails where there is none. */
  export function gateway4async(): Promise<{ gateway: string }>
}
