/** Number of connections and requests to one server, for the launcher's list of connections. */
export interface PoolStatus {
  connected: number
  /** Open connections without a running request. */
  free: number
  /** Requests that have not been sent yet, including queued ones. */
  pending: number
  /** Requests that wait for a free connection. */
  queued: number
  /** Requests that were sent and are not fully answered. */
  running: number
  /** All requests to the server that are not fully answered. */
  size: number
}
