import type { AbstractService } from './AbstractService.ts'
import { getServiceKey } from './ExposeServiceKey.ts'

const IGNORE_PARAMS = () => ''

function getServiceSingletonKey(service: string, method: string, params?: unknown): string {
  return `${service}.${method}(${params || ''})`
}

/**
 * A call that is made while the method is already running returns the result of that run.
 * @param param derives a key from the arguments. Only calls with the same key share a run
 */
export function Singleton(param: (this: any, ...args: any[]) => unknown = IGNORE_PARAMS) {
  const running = new Map<string, Promise<any>>()
  return (_service: object, name: string, descriptor: TypedPropertyDescriptor<(...args: any[]) => Promise<any>>) => {
    const method = descriptor.value!
    descriptor.value = function singleton(this: AbstractService, ...args: unknown[]) {
      const key = getServiceSingletonKey(getServiceKey(this.constructor)!, name, param.apply(this, args))
      const current = running.get(key)
      if (current) return current

      this.log(`Acquire singleton ${key}`)
      const startedAt = Date.now()
      const run = (async () => method.apply(this, args))().finally(() => {
        this.log(`Release singleton ${key}. Took ${Date.now() - startedAt}ms.`)
        running.delete(key)
      })
      running.set(key, run)
      return run
    }
    Object.defineProperty(descriptor.value, 'name', { value: `${name}$Singleton` })
  }
}
