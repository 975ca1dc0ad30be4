import { join } from 'node:path'
import type { Instance } from '#shared/instances/Instance'
import { InstanceSchema } from '#shared/schemas/instance'
import { createSafeIO, type SafeIO } from '../files/safeFile.ts'
import type { Logger } from '../logs/Logger.ts'
import { createInstanceRecord } from './createInstanceRecord.ts'

/** The file in each instance folder that holds the settings of the instance. */
export class InstanceRecords {
  readonly #file: SafeIO<Instance>
  /** The latest write, by the path of the instance. */
  readonly #writes = new Map<string, Promise<void>>()
  readonly #closed = new Set<string>()

  constructor(logger: Logger) {
    this.#file = createSafeIO(InstanceSchema, logger)
  }

  /** Fails when the folder has no such file. */
  async read(path: string): Promise<Instance> {
    return createInstanceRecord(await this.#file.read(join(path, 'instance.json')), path)
  }

  write(instance: Instance): Promise<void> {
    const { path } = instance
    if (this.#closed.has(path)) return Promise.resolve()
    const write = this.#file.write(join(path, 'instance.json'), instance)
    this.#writes.set(path, write)
    return write
  }

  /** Waits until everything that was to be written about an instance is on the disk, or about all instances. */
  async written(path?: string) {
    await (path ? this.#writes.get(path) : Promise.allSettled(this.#writes.values()))
  }

  /** Writes nothing into the folder while the work goes on: a write would make a folder anew that is being deleted. */
  async runClosed(path: string, work: () => Promise<void>) {
    this.#closed.add(path)
    try {
      await this.written(path).catch(() => {})
      await work()
    } finally {
      this.#closed.delete(path)
    }
  }
}
