/** HTTP statuses with which a server finally refuses a file. Many file servers answer 403 for missing files. */
const GONE = [401, 403, 404, 410, 451]

/** Whether the server has answered that it does not provide the file. */
export const isGone = (error: unknown) => GONE.includes((error as { statusCode: number }).statusCode)
