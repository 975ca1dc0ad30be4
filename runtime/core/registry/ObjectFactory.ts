import { InternalError } from '#shared/exceptions/AnyError'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'

/** A symbol that names a value of a known type. */
export type InjectionKey<Value> = symbol & { readonly __value?: Value }

export type Class<Instance> = new (...args: any[]) => Instance

export type RegistryKey<Value> = InjectionKey<Value> | Class<Value>

/** Where a class keeps the registry keys of its constructor's parameters, by position. */
export const kParams = Symbol('params')

export type InjectableClass = { [kParams]?: (RegistryKey<unknown> | undefined)[] }

interface Entry {
  signal: PromiseSignal<any>
  /** Whether a value was registered or its build has begun; false while callers only wait for it. */
  handled: boolean
  /** Makes the value for the first who asks. */
  make?: () => Promise<any>
}

const isClass = (key: RegistryKey<unknown>): key is Class<unknown> => typeof key === 'function'

/** Where the parts of the main process offer what they have and ask for what they need, in any order. */
export class ObjectFactory {
  private readonly entries = new Map<RegistryKey<unknown>, Entry>()

  /** Offers a value. The first value of a key is the one that every caller sees. */
  register<Value>(key: RegistryKey<Value>, value: Value): this {
    const entry = this.entries.get(key) ?? this.createEntry(key)
    entry.handled = true
    entry.signal.resolve(value)
    return this
  }

  /** Offers a value that is costly and is made only once somebody asks for it. */
  registerOnDemand<Value>(key: RegistryKey<Value>, make: () => Promise<Value>): this {
    const entry = this.entries.get(key)
    if (entry) entry.signal.accept(make())
    else this.createEntry(key).make = make
    return this
  }

  /** Whether anybody has offered the key or waits for it. */
  has(key: RegistryKey<unknown>): boolean {
    return this.entries.has(key)
  }

  /** Like `get`, but answers with nothing when nobody has mentioned the key so far. */
  async getIfPresent<Value>(key: RegistryKey<Value>): Promise<Value | undefined> {
    return this.entries.get(key)?.signal.promise
  }

  /** Waits until the key is offered, without end if it never is. */
  get<Value>(key: RegistryKey<Value>): Promise<Value> {
    const entry = this.entries.get(key) ?? this.createEntry(key)
    const { make } = entry
    entry.make = undefined
    if (make) entry.signal.accept(make())
    return entry.signal.promise
  }

  /** Like `get`, but builds a class that nobody has offered or begun to build. */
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
    // A failed build is kept for later callers; without this it would also count as an unhandled rejection.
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
      values.push(await this.getOrCreate(key))
    }
    return new type(...values)
  }
}
