let collator: Intl.Collator | undefined

/**
 * Puts names into the order of the user's language, and "World 2" before "World 10". Making a collator takes longer than
 * comparing with it, and the first page needs none.
 */
export const compareNames = (one: string, other: string) => (collator ??= new Intl.Collator(undefined, { numeric: true })).compare(one, other)
