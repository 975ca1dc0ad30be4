/** How busy the connections to one origin are. */
export interface PoolStatus {
  /** Open connections. */
  connected: number
  /** Open connections without a request. */
  free: number
  /** Requests that have not been sent, those in the queue included. */
  pending: number
  /** Requests that wait for a connection. */
  queued: number
  /** Requests that have been sent and not fully answered. */
  running: number
  /** All requests. */
  size: number
}
