// Problems between the launcher and a server, as HTTP status codes, so that they are shown to the user like an error of the server.

/** The proxy requires a sign-in. */
export const PROXY_REFUSAL = 407
/** The server has no valid certificate, so another server may answer in its place. */
export const STRANGE_CERTIFICATE = 526

export const isObstacle = (status: unknown): status is number => status === PROXY_REFUSAL || status === STRANGE_CERTIFICATE
