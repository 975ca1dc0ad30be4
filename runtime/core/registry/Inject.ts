import { kParams, type InjectableClass, type RegistryKey } from './ObjectFactory.ts'

/** Sets the registry key for this parameter of a constructor. */
export function Inject(key: RegistryKey<any>) {
  return (target: object, _method: string | symbol | undefined, position: number) => {
    const injectable = target as InjectableClass
    // A subclass needs a list of its own, or it would change that of its base class.
    if (!Object.hasOwn(injectable, kParams)) injectable[kParams] = []
    injectable[kParams]![position] = key
  }
}
