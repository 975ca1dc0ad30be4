export const SERVER_PORT = 25565
