import { InternalError } from '#shared/exceptions/AnyError'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'

/** Key under which a value of this type is registered. */
export type InjectionKey<Value> = symbol & { readonly __value?: Value }

export type Class<Instance> = new (...args: any[]) => Instance

export type RegistryKey<Value> = InjectionKey<Value> | Class<Value>

export const kParams = Symbol('params')

export type InjectableClass = { [kParams]?: (RegistryKey<unknown> | undefined)[] }

interface Entry {
  signal: PromiseSignal<any>
  /** Whether a value was registered, or `getOrCreate` has begun to create it. */
  handled: boolean
  /** Creates the value when it is first requested. */
  make?: () => Promise<any>
}

const isClass = (key: RegistryKey<unknown>): key is Class<unknown> => typeof key === 'function'

/** The parts of the main process offer and request values here by key, in any order. */
export class ObjectFactory {
  private readonly entries = new Map<RegistryKey<unknown>, Entry>()

  /** @param log receives a line if a class cannot be created for ten seconds, as a value that its constructor needs is missing */
  constructor(private readonly log?: (line: string) => void) {}

  /** Offers a value. If a key is registered twice, the first value counts. */
  register<Value>(key: RegistryKey<Value>, value: Value): this {
    const entry = this.entries.get(key) ?? this.createEntry(key)
    entry.handled = true
    entry.signal.resolve(value)
    return this
  }

  /** Offers a value that is only created when it is first requested. */
  registerOnDemand<Value>(key: RegistryKey<Value>, make: () => Promise<Value>): this {
    const entry = this.entries.get(key)
    if (entry) entry.signal.accept(make())
    else this.createEntry(key).make = make
    return this
  }

  /** Whether the key has been offered or requested. */
  has(key: RegistryKey<unknown>): boolean {
    return this.entries.has(key)
  }

  /** Like `get`, but resolves with nothing if the key has never been offered or requested. */
  async getIfPresent<Value>(key: RegistryKey<Value>): Promise<Value | undefined> {
    return this.entries.get(key)?.signal.promise
  }

  /** Returns the value of a key. Waits until it is offered, possibly forever. */
  get<Value>(key: RegistryKey<Value>): Promise<Value> {
    const entry = this.entries.get(key) ?? this.createEntry(key)
    const { make } = entry
    entry.make = undefined
    if (make) entry.signal.accept(make())
    return entry.signal.promise
  }

  /** Like `get`, but creates an instance if the key is a class that is neither offered nor being created. */
  getOrCreate<Value>(key: RegistryKey<Value>): Promise<Value> {
    const entry = this.entries.get(key) ?? this.createEntry(key)
    if (!entry.handled && isClass(key)) {
      entry.handled = true
      entry.signal.accept(this.build(key))
    }
    return this.get(key)
  }

  private createEntry(key: RegistryKey<unknown>): Entry {
    const entry: Entry = { signal: createPromiseSignal(), handled: false }
    // An error is kept for later callers, and must not count as an unhandled rejection meanwhile.
    entry.signal.promise.catch(() => {})
    this.entries.set(key, entry)
    return entry
  }

  private async build<Value>(type: Class<Value>): Promise<Value> {
    const keys = (type as InjectableClass)[kParams] ?? []
    const values: unknown[] = []
    for (let position = 0; position < keys.length; position++) {
      const key = keys[position]
      if (!key) {
        throw new InternalError('ObjectRegistryError', `Fail to get [${position}](${key}) param type for ${type.name} since it's not registered`)
      }
      const name = isClass(key) ? key.name : key.description
      const timer = setTimeout(() => this.log?.(`${type.name} still waits for ${name}, which is not available yet.`), 10_000).unref()
      values.push(await this.getOrCreate(key).finally(() => clearTimeout(timer)))
    }
    return new type(...values)
  }
}
