import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherApp } from '../LauncherApp.ts'
import { AbstractService } from './AbstractService.ts'
import { ExposeServiceKey } from './ExposeServiceKey.ts'
import { Lock } from './Lock.ts'
import { MutexManager } from './MutexManager.ts'
import { Singleton } from './Singleton.ts'

const logger = { log: vi.fn(), warn: vi.fn(), error: vi.fn() }
const tellPages = vi.fn()
const app = { getLogger: () => logger, mutex: new MutexManager(), controller: { tellPages } } as unknown as LauncherApp
const turn = () => new Promise((resolve) => setImmediate(resolve))

@ExposeServiceKey('FileService')
class FileService extends AbstractService {
  readonly events: string[] = []
  readonly gate = createPromiseSignal()

  @Lock(['assets', 'libraries'])
  async installAssets() {
    this.events.push('assets begins')
    await this.gate
    this.events.push('assets ends')
  }

  @Lock((name: string) => ['libraries', `versions/${name}`, 'assets'])
  async installVersion(name: string): Promise<string> {
    this.events.push(`${name} runs`)
    if (name === 'broken') throw new Error('broken')
    return name
  }

  @Lock('assets')
  async count() {
    return this.events.length
  }

  @Singleton()
  async check(value: string) {
    await turn()
    return `checked ${value}`
  }

  @Singleton((id: string) => id)
  async fetch(id: string, run: number): Promise<string> {
    await turn()
    if (id === 'broken') throw new Error('broken')
    return `${id} ${run}`
  }
}

test('locked methods take turns in the order of the calls, whatever the order of their keys', async () => {
  const service = new FileService(app)
  const calls = [
    service.installAssets(),
    service.installVersion('1.20'),
    expect(service.installVersion('broken')).rejects.toThrow('broken'),
    service.installVersion('1.12'),
    service.count(),
  ]
  await turn()
  expect(service.events).toEqual(['assets begins'])
  service.gate.resolve()
  expect((await Promise.all(calls)).at(-1)).toBe(5)
  expect(service.events).toEqual(['assets begins', 'assets ends', '1.20 runs', 'broken runs', '1.12 runs'])
})

test('calls of a single-flight method share a run, and its failure, but not the next one', async () => {
  const service = new FileService(app)
  expect(await Promise.all([service.check('a'), service.check('b')])).toEqual(['checked a', 'checked a'])
  expect(await service.check('c')).toBe('checked c')
  const runs = Promise.all([service.fetch('x', 1), service.fetch('x', 2), service.fetch('y', 3)])
  expect(await runs).toEqual(['x 1', 'x 1', 'y 3'])
  const failures = await Promise.allSettled([service.fetch('broken', 1), service.fetch('broken', 2)])
  expect(failures.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(logger.log).toHaveBeenCalledWith('Acquire singleton FileService.check()')
  expect(logger.log).toHaveBeenCalledWith('Acquire singleton FileService.fetch(broken)')
})

test('a service is initialised once, and anew after a failure', async () => {
  const initialize = vi.fn(async () => {}).mockRejectedValueOnce(new Error('no database'))
  const service = new FileService(app, initialize)
  const first = await Promise.allSettled([service.initialize(), service.initialize()])
  expect(first.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(initialize).toHaveBeenCalledTimes(1)
  for (let call = 0; call < 2; call++) await service.initialize()
  expect(initialize).toHaveBeenCalledTimes(2)
  expect(logger.error).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ name: 'ServiceInitializeError' }))
  await new FileService(app).initialize()
})

test('events reach the pages and the listeners here; an "error" that nobody here hears is no failure', () => {
  const service = new FileService(app)
  expect(service.emit('error', 'code 1')).toBe(false)
  const listener = vi.fn()
  ;(service as EventEmitter).on('exit', listener)
  expect(service.emit('exit', 1, 'report')).toBe(true)
  expect(listener).toHaveBeenCalledWith(1, 'report')
  expect(tellPages.mock.calls).toEqual([
    ['FileService', 'error', ['code 1']],
    ['FileService', 'exit', [1, 'report']],
  ])
})
