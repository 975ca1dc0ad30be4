import type { InjectionKey } from './ObjectFactory.ts'

/** Random id of this installation. */
export const kClientToken: InjectionKey<string> = Symbol('ClientToken')
/** Whether this is the installation's first start. */
export const kIsNewClient: InjectionKey<boolean> = Symbol('IsNewClient')
