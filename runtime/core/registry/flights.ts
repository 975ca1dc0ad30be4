import type { InjectionKey } from './ObjectFactory.ts'

/** Switches of features, by name. Whoever holds the record sees later changes, too. */
export interface Flights {
  /** The client ids of the launcher at authentication servers, by host. */
  yggdrasilClients?: Record<string, string>
  /** Whether the resource database runs on a thread of its own. */
  enableResourceDatabaseWorker?: boolean
  /** Whether starts of the game are left out of the usage statistics. */
  disableMinecraftRunLog?: boolean
  /** Whether every Java that is installed is a Zulu build. */
  forceZuluJre?: boolean
  [name: string]: unknown
}

export const BUILTIN_FLIGHTS: Flights = {}

export const kFlights: InjectionKey<Flights> = Symbol('Flights')
