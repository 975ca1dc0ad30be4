/** What Java answers when it was asked to end, as by the user who stops a game. */
const ENDED_ON_REQUEST = 143

/** Whether a game ended by itself, and not well. */
export const hasFailed = ({ code, signal }: { code?: number | null; signal?: string | null }) => code !== 0 && code !== ENDED_ON_REQUEST && signal !== 'SIGTERM'
