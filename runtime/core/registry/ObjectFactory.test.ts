import { expect, test, vi } from 'vitest'
import { Inject } from './Inject.ts'
import { ObjectFactory, type InjectionKey } from './ObjectFactory.ts'

const kName: InjectionKey<string> = Symbol('name')

test('the first value of a key reaches those who asked before and after it', async () => {
  const registry = new ObjectFactory()
  const early = registry.get(kName)
  registry.register(kName, 'first').register(kName, 'second')
  expect(await early).toBe('first')
  expect(await registry.getOrCreate(kName)).toBe('first')
  expect(await registry.getIfPresent(Symbol('nobody'))).toBeUndefined()
})

test('a class is built once from the keys of its parameters', async () => {
  class Engine {}
  class Car {
    constructor(
      @Inject(kName) readonly name: string,
      @Inject(Engine) readonly engine: Engine,
    ) {}
  }
  const registry = new ObjectFactory()
  // Both requests come before the name exists. The first starts the build, and the second finds
  // the entry handled and shares its promise.
  const cars = Promise.all([registry.getOrCreate(Car), registry.getOrCreate(Car)])
  registry.register(kName, 'mini')
  const [car, same] = await cars
  expect(car).toBe(same)
  expect(car).toMatchObject({ name: 'mini', engine: expect.any(Engine) })
})

test('a value made on demand is made once, whoever comes first', async () => {
  for (const asksFirst of [true, false]) {
    const registry = new ObjectFactory()
    let count = 0
    const early = asksFirst && registry.get(kName)
    registry.registerOnDemand(kName, async () => `made ${++count}`)
    // A request that is already waiting makes `registerOnDemand` call the maker at once. Otherwise
    // nothing runs until `getOrCreate` below.
    expect(count).toBe(asksFirst ? 1 : 0)
    expect(await Promise.all([early, registry.getOrCreate(kName), registry.get(kName)])).toContain('made 1')
    expect(count).toBe(1)
  }
})

test('a class that waits for a missing value is logged once, with the name of that value', async () => {
  vi.useFakeTimers()
  class Car {
    constructor(@Inject(kName) readonly name: string) {}
  }
  const log = vi.fn()
  const registry = new ObjectFactory(log)
  // Some values are only created when they are needed, so waiting for them alone is no fault.
  void registry.get(class Unused {})
  const car = registry.getOrCreate(Car)
  // Two minutes pass, yet one line is expected: the timer of ten seconds is set once per awaited
  // parameter and does not repeat.
  for (let minute = 0; minute < 2; minute++) await vi.advanceTimersByTimeAsync(60_000)
  expect(log.mock.calls).toEqual([['Car still waits for name, which is not available yet.']])
  registry.register(kName, 'mini')
  expect(await car).toMatchObject({ name: 'mini' })
  vi.useRealTimers()
})

test('a failed build stays failed', async () => {
  let builds = 0
  class Broken {
    constructor(_name: string, @Inject(kName) _other: string) {
      builds++
    }
  }
  const registry = new ObjectFactory()
  const error = { name: 'ObjectRegistryError', message: expect.stringContaining('[0]') }
  await expect(registry.getOrCreate(Broken)).rejects.toMatchObject(error)
  await expect(registry.getOrCreate(Broken)).rejects.toMatchObject(error)
  expect(builds).toBe(0)
})
