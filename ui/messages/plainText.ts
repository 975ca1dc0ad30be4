/** Whether a text has something in it that is to be filled in or chosen. */
export const hasSyntax = (text: string) => /[{}@|]/.test(text)
