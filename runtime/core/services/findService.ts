import type { ServiceKey } from '#shared/services/ServiceKey'
import type { InjectionKey } from '../registry/ObjectFactory.ts'

/** Gives the service of a key, as pages know it. It is built when it does not exist yet. */
export type FindService = <Methods, Events>(key: ServiceKey<Methods, Events>) => Promise<Methods>

/** For what stands outside of the services, such as launch hooks, and needs them only now and then. */
export const kFindService: InjectionKey<FindService> = Symbol('findService')
