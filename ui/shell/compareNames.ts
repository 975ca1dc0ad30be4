/** Puts names into the order of the user's language. Making a collator takes longer than comparing with it. */
export const { compare: compareNames } = new Intl.Collator()
