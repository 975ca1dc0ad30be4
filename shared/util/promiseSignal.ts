/** A promise with methods to settle it from outside. */
export interface PromiseSignal<Value> {
  readonly promise: Promise<Value>
  resolve(value: Value): void
  reject(reason: unknown): void
  /** Settles this promise like another one, as soon as that is settled. */
  accept(other: Promise<Value>): void
  /** Lets callers await the object itself. */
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
