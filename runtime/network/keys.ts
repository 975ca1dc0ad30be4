import type { PoolStatus } from '#shared/network/PoolStatus'
import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import type { DownloadOptions } from './download/DownloadOptions.ts'

/** What pages may see and do about the connections of downloads. */
interface NetworkInterface {
  /** The state of the connections, by origin. */
  getDownloadAgentStatus(): Record<string, PoolStatus>
  /** Closes the connections to an origin, by force when they do not end within half a second. */
  destroyPool(origin: string): Promise<void>
}

export const kNetworkInterface: InjectionKey<NetworkInterface> = Symbol('NetworkInterface')
/** The settings that every download shares. */
export const kDownloadOptions: InjectionKey<DownloadOptions> = Symbol('DownloadOptions')
