declare module 'default-gateway' {
  /** Rejects if there is no gateway. */
  export function gateway4async(): Promise<{ gateway: string }>
}
