const withoutBlanks = (token: string) => token.replaceAll(/\s/g, '')

/** Whether two connection tokens are the same. Ignores white space, which chats insert into long texts. */
export const isSameToken = (one: string, other: string) => withoutBlanks(one) === withoutBlanks(other)
