import type { AbstractService } from './AbstractService.ts'

type LockKeys = string | string[] | ((this: any, ...args: any[]) => string | string[])

/**
 * Runs a method only while it holds the locks of the given keys. Locks are not re-entrant.
 * @param keys the keys, or a function that makes them from the method's arguments
 */
export function Lock(keys: LockKeys) {
  return (_service: object, name: string, descriptor: TypedPropertyDescriptor<(...args: any[]) => Promise<any>>) => {
    const method = descriptor.value!
    descriptor.value = async function lock(this: AbstractService, ...args: unknown[]) {
      const wanted = typeof keys === 'function' ? keys.apply(this, args) : keys
      const keyList = typeof wanted === 'string' ? [wanted] : wanted
      // All locks are asked for in one step: asking one after another could deadlock with another call.
      const granted = Promise.all(keyList.map((key) => this.mutex.of(key).acquire()))
      this.log(`Acquire locks: ${keyList.join(', ')}`)
      const releases = await granted
      try {
        return await method.apply(this, args)
      } finally {
        this.log(`Release locks: ${keyList.join(', ')}`)
        for (const release of releases) release()
      }
    }
    Object.defineProperty(descriptor.value, 'name', { value: `${name}$Lock` })
  }
}
