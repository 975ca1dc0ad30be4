import type { AbstractService } from './AbstractService.ts'

type LockKeys = string | string[] | ((this: any, ...args: any[]) => string | string[])

/**
 * Holds the locks of these keys while the method runs. If it calls another method with the same lock, both wait forever.
 * @param keys the keys, or a function that derives them from the method's arguments
 */
export function Lock(keys: LockKeys) {
  return (_service: object, name: string, descriptor: TypedPropertyDescriptor<(...args: any[]) => Promise<any>>) => {
    const method = descriptor.value!
    descriptor.value = async function lock(this: AbstractService, ...args: unknown[]) {
      const wanted = typeof keys === 'function' ? keys.apply(this, args) : keys
      const keyList = typeof wanted === 'string' ? [wanted] : wanted
      const result = this.mutex.runExclusive(keyList, () => method.apply(this, args))
      this.log(`Acquire locks: ${keyList.join(', ')}`)
      return result.finally(() => this.log(`Release locks: ${keyList.join(', ')}`))
    }
    Object.defineProperty(descriptor.value, 'name', { value: `${name}$Lock` })
  }
}
