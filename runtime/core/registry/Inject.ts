import { kParams, type InjectableClass, type RegistryKey } from './ObjectFactory.ts'

/** Tells the registry what to pass for this constructor parameter. */
export function Inject(key: RegistryKey<any>) {
  return (target: object, _method: string | symbol | undefined, position: number) => {
    const injectable = target as InjectableClass
    // A subclass declares its own parameters and must not write into its base's list.
    if (!Object.hasOwn(injectable, kParams)) injectable[kParams] = []
    injectable[kParams]![position] = key
  }
}
