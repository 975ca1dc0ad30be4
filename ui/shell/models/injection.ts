import { inject, type InjectionKey } from 'vue'

/** What a component above provides under the key. Modules export the key beside the function that builds the value. */
export function injection<Value>(key: InjectionKey<Value>): Value {
  const value = inject(key, undefined)
  if (value === undefined) throw new Error(`No component above this one provides ${String(key)}.`)
  return value
}
