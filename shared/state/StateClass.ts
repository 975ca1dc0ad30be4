/**
 * A class whose instances the main process shares with windows. Its methods are its mutations. Each mutation takes one payload
 * and changes only its own state, so that all copies stay equal if they apply the mutations in the same order.
 * Names are strings, as they are sent between processes, and bundlers may rename classes.
 */
export interface StateClass<State extends object = object> {
  new (): State
  readonly stateName: string
  /** Names of all mutations, in the order of their declaration. */
  readonly mutations: readonly string[]
}

type MutationPayloads<State> = {
  [Name in keyof State as State[Name] extends (payload: any) => void ? Name : never]: State[Name] extends (payload: infer Payload) => void ? Payload : never
}

/** A state with events: the original in the main process, or its copy in a window. */
export type SharedState<State> = State & {
  readonly id: string
  /** Calls the listener after each call of the mutation. */
  subscribe<Name extends keyof MutationPayloads<State>>(mutation: Name, listener: (payload: MutationPayloads<State>[Name]) => void): SharedState<State>
  unsubscribe<Name extends keyof MutationPayloads<State>>(mutation: Name, listener: (payload: MutationPayloads<State>[Name]) => void): SharedState<State>
  subscribeAll(listener: (mutation: keyof MutationPayloads<State>, payload: unknown) => void): SharedState<State>
  unsubscribeAll(listener: (mutation: keyof MutationPayloads<State>, payload: unknown) => void): SharedState<State>
  /** Reads the source of the state again, such as a folder. */
  revalidate(): Promise<void> | void
}
