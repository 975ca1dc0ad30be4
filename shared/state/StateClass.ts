/**
 * A class of records that the main process shares with windows. Its methods are its only mutations: each takes one
 * payload and changes only its own record, so that every copy ends up the same when it applies them in the same order.
 *
 * Names stand in static lists because bundling may rename classes, and because they travel between processes.
 */
export interface StateClass<State extends object = object> {
  new (): State
  readonly stateName: string
  /** Every mutation, in the order in which the class declares them. */
  readonly mutations: readonly string[]
}

/** What each mutation of a state takes. */
type MutationPayloads<State> = {
  [Name in keyof State as State[Name] extends (payload: any) => void ? Name : never]: State[Name] extends (payload: infer Payload) => void ? Payload : never
}

/** A state that listeners can follow: the real one in the main process, or a window's mirror of it. */
export type SharedState<State> = State & {
  readonly id: string
  /** Calls the listener with the payload after each run of the mutation. */
  subscribe<Name extends keyof MutationPayloads<State>>(mutation: Name, listener: (payload: MutationPayloads<State>[Name]) => void): SharedState<State>
  unsubscribe<Name extends keyof MutationPayloads<State>>(mutation: Name, listener: (payload: MutationPayloads<State>[Name]) => void): SharedState<State>
  /** Calls the listener with name and payload after each run of any mutation. */
  subscribeAll(listener: (mutation: keyof MutationPayloads<State>, payload: unknown) => void): SharedState<State>
  unsubscribeAll(listener: (mutation: keyof MutationPayloads<State>, payload: unknown) => void): SharedState<State>
  /** Looks again at what the state stands for, such as a folder. */
  revalidate(): Promise<void> | void
}
