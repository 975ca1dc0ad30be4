const withoutBlanks = (token: string) => token.replaceAll(/\s/g, '')

/** Chats put blanks and line breaks into long texts. */
export const isSameToken = (one: string, other: string) => withoutBlanks(one) === withoutBlanks(other)
