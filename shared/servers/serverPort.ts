/** Where a server of the game listens unless it is told otherwise. */
export const SERVER_PORT = 25565
