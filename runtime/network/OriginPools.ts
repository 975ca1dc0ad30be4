import { setTimeout as sleep } from 'node:timers/promises'
import type { PoolStatus } from '#shared/network/PoolStatus'
import { ConnectionPool } from './ConnectionPool.ts'
import { Dispatcher, type Client } from './undici.ts'

/** An origin's pool is closed after so long without a request, in ms. */
const IDLE_TIMEOUT = 60_000
/** Time for a removed pool to finish its requests, in ms. */
const CLOSE_TIMEOUT = 500

/** Keeps a pool of connections for each origin. */
export class OriginPools extends Dispatcher {
  private readonly pools = new Map<string, ConnectionPool>()

  /** @param getLimit returns the current limit of simultaneous requests to one origin */
  constructor(
    private readonly clientOptions: Client.Options,
    private readonly getLimit: () => number,
  ) {
    super()
  }

  override dispatch(options: Dispatcher.DispatchOptions, handler: Dispatcher.DispatchHandler): boolean {
    const { origin } = options
    this.getOrOpen(typeof origin === 'string' ? origin : origin!.origin).dispatch(options, handler)
    return true
  }

  getStatus(): Record<string, PoolStatus> {
    return Object.fromEntries([...this.pools].map(([origin, pool]) => [origin, pool.status]))
  }

  async remove(origin: string): Promise<void> {
    const pool = this.pools.get(origin)
    if (!pool) return
    this.pools.delete(origin)
    await Promise.race([pool.close(), sleep(CLOSE_TIMEOUT, undefined, { ref: false })])
    await pool.destroy()
  }

  private getOrOpen(origin: string): ConnectionPool {
    const existing = this.pools.get(origin)
    if (existing) return existing
    const removeIfUnused = () => {
      if (pool.isUnused && this.pools.get(origin) === pool) void this.remove(origin)
    }
    const timer = setTimeout(removeIfUnused, IDLE_TIMEOUT).unref()
    const pool = new ConnectionPool(origin, this.clientOptions, this.getLimit, () => timer.refresh())
    this.pools.set(origin, pool)
    return pool
  }
}
