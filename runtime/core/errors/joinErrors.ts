export function flattenErrors(errors: unknown[]): unknown[] {
  return errors.flatMap((error) => (error instanceof AggregateError ? error.errors : [error]))
}

/** Combines errors: a single one stays as it is, several become an `AggregateError`. */
export function joinErrors(errors: unknown[], getMessage?: (errors: unknown[]) => string): unknown {
  if (errors.length === 1) return errors[0]
  const all = flattenErrors(errors)
  return new AggregateError(all, getMessage?.(all))
}
