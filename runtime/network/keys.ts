import type { PoolStatus } from '#shared/network/PoolStatus'
import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import type { DownloadOptions } from './download/DownloadOptions.ts'

/** Lets pages see and close the connections to other servers. */
interface NetworkInterface {
  /** Numbers of connections and requests, by origin. */
  getDownloadAgentStatus(): Record<string, PoolStatus>
  /** Closes the connections to an origin, after half a second by force. */
  destroyPool(origin: string): Promise<void>
}

export const kNetworkInterface: InjectionKey<NetworkInterface> = Symbol('NetworkInterface')
export const kDownloadOptions: InjectionKey<DownloadOptions> = Symbol('DownloadOptions')
