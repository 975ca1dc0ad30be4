// Who vouches for an account. Any other authority is the address of an authentication server.

export const AUTHORITY_MICROSOFT = 'x://microsoft'
/** Accounts from before the game moved to Microsoft accounts. */
export const AUTHORITY_MOJANG = 'x://mojang'
/** Offline accounts. */
export const AUTHORITY_DEV = 'x://dev'
