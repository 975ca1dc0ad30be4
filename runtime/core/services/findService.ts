import type { ServiceKey } from '#shared/services/ServiceKey'
import type { InjectionKey } from '../registry/ObjectFactory.ts'

/** Finds a service, or creates it. */
export type FindService = <Methods, Events>(key: ServiceKey<Methods, Events>) => Promise<Methods>

/** For code outside the services, such as launch hooks, that rarely needs one. */
export const kFindService: InjectionKey<FindService> = Symbol('findService')
