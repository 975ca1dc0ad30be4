import type { GameExit } from '#shared/services/LaunchService'

/** What Java answers when it was asked to end, as by the user who stops a game. */
const ENDED_ON_REQUEST = 143

/** Whether a game ended by itself, and not well. */
export const hasFailed = ({ code, signal }: Pick<GameExit, 'code' | 'signal'>) =>
  code !== 0 && code !== ENDED_ON_REQUEST && signal !== 'SIGTERM'
