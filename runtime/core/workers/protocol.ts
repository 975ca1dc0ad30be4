/** One call of a worker's method, or one step of a method that gives its results one by one. */
export interface WorkerRequest {
  type: string
  id: number
  args: unknown[]
  /** Ends a method that gives results one by one, because nobody wants more of them. */
  close?: boolean
}

/** Errors are sent as plain records. The text tells that nothing is in flight. */
export type WorkerReply = { id: number; result: unknown } | { id: number; error: unknown } | 'idle'
