/** Whether a text looks like an email address. Only its server knows whether it exists. */
export const isEmailAddress = (text: string) => /^[^\s@]+@[^\s@]+\.[^\s@.]{2,}$/.test(text)
