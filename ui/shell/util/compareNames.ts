let collator: Intl.Collator | undefined

/** Puts names into the order of the user's language. Making a collator takes longer than comparing with it, and the first page needs none. */
export const compareNames = (one: string, other: string) => (collator ??= new Intl.Collator()).compare(one, other)
