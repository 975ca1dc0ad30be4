/** Java's exit code after SIGTERM, such as when the user stops a game. */
const ENDED_ON_REQUEST = 143

/** Whether a game ended with an error, and not because it was stopped. */
export const hasFailed = ({ code, signal }: { code?: number | null; signal?: string | null }) => code !== 0 && code !== ENDED_ON_REQUEST && signal !== 'SIGTERM'
