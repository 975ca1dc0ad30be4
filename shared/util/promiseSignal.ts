/** A promise that is settled from outside: for values that one part waits for and another provides. */
export interface PromiseSignal<Value> {
  readonly promise: Promise<Value>
  resolve(value: Value): void
  reject(reason: unknown): void
  /** Takes over the outcome of another promise. */
  accept(other: Promise<Value>): void
  /** Lets the signal itself be awaited. */
  readonly then: Promise<Value>['then']
}

export function createPromiseSignal<Value = void>(): PromiseSignal<Value> {
  let resolve!: (value: Value) => void
  let reject!: (reason: unknown) => void
  const promise = new Promise<Value>((onResolve, onReject) => {
    resolve = onResolve
    reject = onReject
  })
  return {
    promise,
    resolve,
    reject,
    accept: (other) => void other.then(resolve, reject),
    then: promise.then.bind(promise) as Promise<Value>['then'],
  }
}
