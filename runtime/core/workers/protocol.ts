/** Message to a worker thread: a call of a method, or a request for the next value of a generator. */
export interface WorkerRequest {
  type: string
  id: number
  args: unknown[]
  /** Whether to end the generator early, as no more values are needed. */
  close?: boolean
}

/** Message from a worker thread. Errors are sent as plain records. "idle" means that no call is open. */
export type WorkerReply = { id: number; result: unknown } | { id: number; error: unknown } | 'idle'
