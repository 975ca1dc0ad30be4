import type { ServiceKey } from '#shared/services/ServiceKey'
import type { InjectionKey } from '../registry/ObjectFactory.ts'

/** Finds a service, or creates it. */
export type FindService = <Methods, Events>(key: ServiceKey<Methods, Events>) => Promise<Methods>

/** Finds services for code that rarely needs one, such as launch hooks. */
export const kFindService: InjectionKey<FindService> = Symbol('findService')
