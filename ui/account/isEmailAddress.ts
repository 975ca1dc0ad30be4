/** Whether a text looks like an e-mail address. Only its server knows more. */
export const isEmailAddress = (text: string) => /^[^\s@]+@[^\s@]+\.[^\s@.]{2,}$/.test(text)
