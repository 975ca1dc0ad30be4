import type { InjectionKey } from './ObjectFactory.ts'

/** Switches with which the launcher's makers turn features on or off. The record is updated later, so read a switch when it is needed. */
export interface Flights {
  /** The launcher's client ids at authentication servers, by host. */
  yggdrasilClients?: Record<string, string>
  /** Whether the database of known mods and packs runs in its own thread. */
  enableResourceDatabaseWorker?: boolean
  /** Whether the usage statistics leave out starts of the game. */
  disableMinecraftRunLog?: boolean
  /** Whether only Zulu builds of Java are installed. */
  forceZuluJre?: boolean
  [name: string]: unknown
}

export const BUILTIN_FLIGHTS: Flights = {}

export const kFlights: InjectionKey<Flights> = Symbol('Flights')
