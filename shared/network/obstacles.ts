// What stands between the launcher and a server, told as the status of an answer: so it finds its way to the user like a refusal.

/** The proxy does not let the launcher through. */
export const PROXY_REFUSAL = 407
/** Who answers cannot prove to be the server. */
export const STRANGE_CERTIFICATE = 526

export const isObstacle = (status: unknown): status is number => status === PROXY_REFUSAL || status === STRANGE_CERTIFICATE
