import { inject, type InjectionKey } from 'vue'

/** Returns the value that a parent component provides under a key. The key is exported beside the function that creates the value. */
export function injection<Value>(key: InjectionKey<Value>): Value {
  const value = inject(key, undefined)
  if (value === undefined) throw new Error(`No component above this one provides ${String(key)}.`)
  return value
}
