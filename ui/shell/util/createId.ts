/** A short text that tells one thing of this window from the others. */
export const createId = () => crypto.getRandomValues(new Uint32Array(1))[0]!.toString(16)
