import { AllStates } from '#shared/state/allStates'
import { defineStateOperations } from '#shared/state/defineStateOperations'
import type { StateClass } from '#shared/state/StateClass'
import { Emitter } from '#shared/util/Emitter'
import type { Connection } from '../connection.ts'

export interface StateSnapshot {
  id: string
  /** Name of the state's class. */
  __state__: string
}

interface Mirror {
  readonly type: StateClass
  readonly state: any
  readonly copies: Set<WeakRef<CopyListeners>>
  /** Whether the page no longer holds a copy, and the main process has been told so. */
  isReleased: boolean
}

/** Listeners of a copy that the page holds. They are garbage-collected together with the copy. */
class CopyListeners extends Emitter {
  constructor(private readonly copy: object) {
    super()
  }

  /** Reports a mutation to the page. Until the page listens, the mutation is also applied to the copy, to keep it up to date. */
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
 * Copies of shared states in this window. Mutations run in the main process, which pushes them to all windows. When the page no
 * longer holds a copy, the main process is told.
 */
export class StateMirrors {
  private readonly mirrors = new Map<string, Mirror>()
  /** Mutations that arrived before the state itself, by the state's id. */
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
    // No more mutations arrive from now on. Until then, the page can ask for the state again and gets the same mirror.
    connection.on('unref', (id: string) => {
      const copies = this.mirrors.get(id)?.copies ?? []
      this.mirrors.delete(id)
      this.early.delete(id)
      // Copies are left if the main process itself has ended the state. Their page is told.
      for (const copy of copies) copy.deref()?.emit('ended')
    })
    connection.on('state-validating', ({ id, semaphore }: { id: string; semaphore: number }) => {
      for (const copy of this.mirrors.get(id)?.copies ?? []) copy.deref()?.emit('state-validating', semaphore)
    })
  }

  /** Returns a new copy of the state for the page. */
  receive(snapshot: StateSnapshot): object {
    const { id } = snapshot
    const mirror = this.mirrors.get(id)
    if (!mirror) return this.createCopy(id, this.createMirror(snapshot))

    console.log(`reuse state ${id}`)
    // The main process counts how often it has sent the state, but the mirror holds it only once. If the mirror was about to be
    // released, an "unref" is already on its way and corrects the count.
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
  // The page keeps parts of the payload and changes them by later mutations, so every copy gets its own.
  for (const listeners of copies) listeners.deref()?.tell(type, { name, payload: structuredClone(payload) })
  if (type.mutations.includes(name)) state[name](payload)
}
