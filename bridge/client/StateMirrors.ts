import { AllStates } from '#shared/state/allStates'
import { defineStateOperations } from '#shared/state/defineStateOperations'
import type { StateClass } from '#shared/state/StateClass'
import { Emitter } from '#shared/util/Emitter'
import type { Connection } from '../connection.ts'

/** A state as an answer of the main process carries it. */
export interface StateSnapshot {
  id: string
  /** The name of the state's class. */
  __state__: string
}

interface Mirror {
  readonly type: StateClass
  /** Always as new as the last push. */
  readonly state: any
  readonly copies: Set<WeakRef<CopyListeners>>
  /** Whether the page holds no copy any more, and the main process has been told. */
  isReleased: boolean
}

/** The listeners of a copy that the page holds. They live as long as the copy, not longer. */
class CopyListeners extends Emitter {
  constructor(private readonly copy: object) {
    super()
  }

  /** Tells of a mutation. Until the page listens, which may be some time after it got the copy, the copy itself is kept up to date. */
  tell(type: StateClass, { name, payload }: Commit) {
    if (!this.hasListeners('*') && type.mutations.includes(name)) (type.prototype as any)[name].call(this.copy, payload)
    this.emit(name, payload)
    this.emit('*', name, payload)
  }
}

interface Commit {
  name: string
  payload: unknown
}

/**
 * The window's mirrors of shared states. Every mutation runs in the main process and comes back as a push, which is
 * applied here and told to the page's copies. A state that the page no longer holds is given back.
 */
export class StateMirrors {
  private readonly mirrors = new Map<string, Mirror>()
  /** Pushes that overtook the answer which brings their state. */
  private readonly early = new Map<string, Commit[]>()
  private readonly collected = new FinalizationRegistry<{ id: string; mirror: Mirror; copy: WeakRef<CopyListeners> }>(({ id, mirror, copy }) => {
    mirror.copies.delete(copy)
    if (mirror.copies.size > 0 || this.mirrors.get(id) !== mirror) return
    console.log(`deref ${id}`)
    mirror.isReleased = true
    void this.connection.invoke('unref', id)
  })

  constructor(private readonly connection: Connection) {
    connection.on('commit', (id: string, name: string, payload: unknown) => {
      const mirror = this.mirrors.get(id)
      if (mirror) applyCommit(mirror, { name, payload })
      else this.early.set(id, [...(this.early.get(id) ?? []), { name, payload }])
    })
    // Only now no commits come any more. Until then the page may ask for the state again and find its mirror up to date.
    connection.on('unref', (id: string) => {
      const copies = this.mirrors.get(id)?.copies ?? []
      this.mirrors.delete(id)
      this.early.delete(id)
      // Those are left when the state has ended of itself.
      for (const copy of copies) copy.deref()?.emit('ended')
    })
    connection.on('state-validating', ({ id, semaphore }: { id: string; semaphore: number }) => {
      for (const copy of this.mirrors.get(id)?.copies ?? []) copy.deref()?.emit('state-validating', semaphore)
    })
  }

  /** Makes the page's copy of a state that the main process answered with. */
  receive(snapshot: StateSnapshot): object {
    const { id } = snapshot
    const mirror = this.mirrors.get(id)
    if (!mirror) return this.createCopy(id, this.createMirror(snapshot))

    console.log(`reuse state ${id}`)
    // The main process counts how often it gave the state, and one mirror holds it once. If the mirror was about to be
    // released, that message is on its way and takes back the count in place of this one.
    if (mirror.isReleased) mirror.isReleased = false
    else void this.connection.invoke('unref', id)
    return this.createCopy(id, mirror)
  }

  private createMirror({ __state__: name, ...data }: StateSnapshot): Mirror {
    const type = AllStates.find(({ stateName }) => stateName === name)
    if (!type) {
      void this.connection.invoke('unref', data.id)
      throw new TypeError(`Unknown state object ${name}!`)
    }
    const mirror: Mirror = { type, state: Object.assign(new type(), data), copies: new Set(), isReleased: false }
    for (const commit of this.early.get(data.id) ?? []) applyCommit(mirror, commit)
    this.early.delete(data.id)
    this.mirrors.set(data.id, mirror)
    return mirror
  }

  private createCopy(id: string, mirror: Mirror): object {
    const copy = structuredClone({ ...mirror.state })
    const listeners = new CopyListeners(copy)
    const mutations = mirror.type.mutations.map((name) => [name, (...args: unknown[]) => void this.connection.invoke('commit', id, name, ...args)])
    defineStateOperations(copy, listeners, {
      mutations: Object.fromEntries(mutations),
      revalidate: () => void this.connection.invoke('revalidate', id),
    })
    const reference = new WeakRef(listeners)
    mirror.copies.add(reference)
    this.collected.register(listeners, { id, mirror, copy: reference })
    return copy
  }
}

function applyCommit({ type, state, copies }: Mirror, commit: Commit) {
  const { name, payload } = commit
  // A copy for each: the page keeps parts of it in its own record and changes them by later mutations.
  for (const listeners of copies) listeners.deref()?.tell(type, { name, payload: structuredClone(payload) })
  if (type.mutations.includes(name)) state[name](payload)
}
