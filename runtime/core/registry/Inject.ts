import { kParams, type InjectableClass, type RegistryKey } from './ObjectFactory.ts'

/** Chooses the value that `ObjectFactory` passes for this parameter of a constructor, by its registry key. */
export function Inject(key: RegistryKey<any>) {
  return (target: object, _method: string | symbol | undefined, position: number) => {
    const injectable = target as InjectableClass
    // A subclass needs its own list of keys, or it would change that of its base class.
    if (!Object.hasOwn(injectable, kParams)) injectable[kParams] = []
    injectable[kParams]![position] = key
  }
}
