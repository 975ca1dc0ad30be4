/** The errors with every group among them replaced by its members. */
export function flattenErrors(errors: unknown[]): unknown[] {
  return errors.flatMap((error) => (error instanceof AggregateError ? error.errors : [error]))
}

/** One error that stands for all: the only one as it is, several as a group. */
export function joinErrors(errors: unknown[], getMessage?: (errors: unknown[]) => string): unknown {
  if (errors.length === 1) return errors[0]
  const all = flattenErrors(errors)
  return new AggregateError(all, getMessage?.(all))
}
