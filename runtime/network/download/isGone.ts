/** "Not found" and "gone": it makes no sense to ask again. */
const GONE = [404, 410]

/** Whether an address has answered that it does not have the file. */
export const isGone = (error: unknown) => GONE.includes((error as { statusCode: number }).statusCode)
