// Services at which accounts are registered. Any other authority is the URL of an authentication server.

export const AUTHORITY_MICROSOFT = 'x://microsoft'
/** Accounts from before the game's move to Microsoft accounts. */
export const AUTHORITY_MOJANG = 'x://mojang'
/** Offline accounts, which exist only in the launcher. */
export const AUTHORITY_DEV = 'x://dev'
