/** Refusals that last: it makes no sense to ask again. Many stores of files answer 403 for what they do not have. */
const GONE = [401, 403, 404, 410, 451]

/** Whether an address has answered that it does not give the file. */
export const isGone = (error: unknown) => GONE.includes((error as { statusCode: number }).statusCode)
