import { basename, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { Instance } from '#shared/instances/Instance'
import { InstanceSchema } from '#shared/schemas/instance'
import type { Logger } from '../core/logs/Logger.ts'
import { requireFolder } from '../files/makeFolder.ts'
import { findMoved } from '../files/movedGames.ts'
import { createSafeIO, type SafeIO } from '../files/safeFile.ts'
import { createInstanceRecord, INSTANCE_FIELDS } from './createInstanceRecord.ts'

/** Reads and writes `instance.json`. */
export class InstanceRecords {
  readonly #file: SafeIO<Instance>
  readonly #writes = new Map<string, Promise<void>>()
  /** Writes of records that have not started yet, by instance path. They will include all changes until their start. */
  readonly #waiting = new Map<string, Promise<void>>()
  readonly #closed = new Set<string>()
  /** Each instance as last read or written here. On a shared disk, another launcher may have changed the file since. */
  readonly #known = new Map<string, Instance>()

  constructor(logger: Logger) {
    this.#file = createSafeIO(InstanceSchema, logger)
  }

  /** Reads an instance's record. Rejects if there is none. An instance without a name gets the name of its folder. */
  async read(path: string): Promise<Instance> {
    const record = createInstanceRecord(await this.#file.read(join(path, 'instance.json')), path)
    const instance = {
      ...record,
      name: record.name || basename(path),
      java: record.java && (await findMoved(record.java)),
      // Earlier versions stored icons as `image://` URLs.
      icon: record.icon.replace(/^image:\/\//, 'http://launcher/image/'),
    }
    this.#known.set(path, structuredClone(instance))
    return instance
  }

  /** Writes an instance's record. Changes during a running write are saved together. */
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

  /** Waits for the pending writes of one instance, or of all. */
  async waitForWrites(path?: string) {
    await (path ? this.#writes.get(path) : Promise.allSettled(this.#writes.values()))
  }

  /** Runs `work` and writes nothing to the instance meanwhile: a write could create a folder again that is being deleted. */
  async runWithoutWriting(path: string, work: () => Promise<void>) {
    this.#closed.add(path)
    try {
      await this.waitForWrites(path).catch(() => {})
      await work()
    } finally {
      this.#closed.delete(path)
    }
  }
}

/** Applies only this launcher's own changes, as another launcher may have changed other fields. */
function merge(stored: Instance, known: Instance, now: Instance): Instance {
  const changed = new Set(INSTANCE_FIELDS.filter((name) => !isDeepStrictEqual(now[name], known[name])))
  // The installed version belongs to one combination of game and loaders, so both fields change together.
  if (changed.has('runtime') || changed.has('version')) changed.add('runtime').add('version')
  const changes = Object.fromEntries([...changed].map((name) => [name, now[name]]))
  return { ...stored, ...changes, playtime: stored.playtime + now.playtime - known.playtime }
}
