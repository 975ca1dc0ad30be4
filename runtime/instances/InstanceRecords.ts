import { basename, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { Instance } from '#shared/instances/Instance'
import { InstanceSchema } from '#shared/schemas/instance'
import type { Logger } from '../core/logs/Logger.ts'
import { requireFolder } from '../files/makeFolder.ts'
import { findMoved } from '../files/movedGames.ts'
import { createSafeIO, type SafeIO } from '../files/safeFile.ts'
import { createInstanceRecord, INSTANCE_FIELDS } from './createInstanceRecord.ts'

/** The file in each instance folder that holds the settings of the instance. */
export class InstanceRecords {
  readonly #file: SafeIO<Instance>
  /** The latest write, by the path of the instance. */
  readonly #writes = new Map<string, Promise<void>>()
  /** Those of them that have not begun yet. */
  readonly #waiting = new Map<string, Promise<void>>()
  readonly #closed = new Set<string>()
  /** Each instance as this launcher last read or wrote it. Where games lie on a shared disk, another one may have written since. */
  readonly #known = new Map<string, Instance>()

  constructor(logger: Logger) {
    this.#file = createSafeIO(InstanceSchema, logger)
  }

  /** Fails when the folder has no such file. What has lost its name goes by that of the folder. */
  async read(path: string): Promise<Instance> {
    const record = createInstanceRecord(await this.#file.read(join(path, 'instance.json')), path)
    const instance = {
      ...record,
      name: record.name || basename(path),
      java: record.java && (await findMoved(record.java)),
      // Earlier versions wrote it so.
      icon: record.icon.replace(/^image:\/\//, 'http://launcher/image/'),
    }
    this.#known.set(path, structuredClone(instance))
    return instance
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
      const file = join(path, 'instance.json')
      const stored = await this.#file.readIfExists(file)
      const [known, now] = [this.#known.get(path), structuredClone(instance)]
      await this.#file.write(file, stored && known ? merge(stored, known, now) : now)
      this.#known.set(path, now)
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

/** What is stored, with the changes that this launcher has made to what it knew. */
function merge(stored: Instance, known: Instance, now: Instance): Instance {
  const changed = new Set(INSTANCE_FIELDS.filter((name) => !isDeepStrictEqual(now[name], known[name])))
  // An installed version is chosen for the versions of the game and its loaders.
  if (changed.has('runtime') || changed.has('version')) changed.add('runtime').add('version')
  const changes = Object.fromEntries([...changed].map((name) => [name, now[name]]))
  return { ...stored, ...changes, playtime: stored.playtime + now.playtime - known.playtime }
}
