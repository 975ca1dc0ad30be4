import { basename, join } from 'node:path'
import type { Instance } from '#shared/instances/Instance'
import { InstanceSchema } from '#shared/schemas/instance'
import type { Logger } from '../core/logs/Logger.ts'
import { requireFolder } from '../files/makeFolder.ts'
import { findMoved } from '../files/movedGames.ts'
import { createSafeIO, type SafeIO } from '../files/safeFile.ts'
import { createInstanceRecord } from './createInstanceRecord.ts'

/** The file in each instance folder that holds the settings of the instance. */
export class InstanceRecords {
  readonly #file: SafeIO<Instance>
  /** The latest write, by the path of the instance. */
  readonly #writes = new Map<string, Promise<void>>()
  /** Those of them that have not begun yet. */
  readonly #waiting = new Map<string, Promise<void>>()
  readonly #closed = new Set<string>()

  constructor(logger: Logger) {
    this.#file = createSafeIO(InstanceSchema, logger)
  }

  /** Fails when the folder has no such file. What has lost its name goes by that of the folder. */
  async read(path: string): Promise<Instance> {
    const record = createInstanceRecord(await this.#file.read(join(path, 'instance.json')), path)
    return { ...record, name: record.name || basename(path), java: record.java && (await findMoved(record.java)) }
  }

  /** Changes that come while the disk is busy go to it together. */
  write(instance: Instance): Promise<void> {
    const { path } = instance
    const waiting = this.#waiting.get(path)
    if (waiting) return waiting
    const previous = this.#writes.get(path)?.catch(() => {})
    const write = Promise.resolve(previous).then(async () => {
      this.#waiting.delete(path)
      if (this.#closed.has(path)) return
      await requireFolder(path)
      await this.#file.write(join(path, 'instance.json'), instance)
    })
    this.#waiting.set(path, write)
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
