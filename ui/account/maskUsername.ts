/** Hides most of an e-mail address, for when others watch the screen. Other names tell nothing that needs hiding. */
export const maskUsername = (username: string) => username.replace(/^([^@]{0,2})[^@]*(?=@)/, '$1***')
