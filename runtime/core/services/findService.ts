import type { ServiceKey } from '#shared/services/ServiceKey'
import type { InjectionKey } from '../registry/ObjectFactory.ts'

/** Creates the service if necessary. */
export type FindService = <Methods, Events>(key: ServiceKey<Methods, Events>) => Promise<Methods>

/** For code outside the services, such as launch hooks, that rarely needs one. */
export const kFindService: InjectionKey<FindService> = Symbol('findService')
