/** Default port of game servers. */
export const SERVER_PORT = 25565
