/** Whether a text contains placeholders, links to other texts, or plural forms. */
export const hasSyntax = (text: string) => /[{}@|]/.test(text)
