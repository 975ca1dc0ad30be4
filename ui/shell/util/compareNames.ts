let collator: Intl.Collator | undefined

/**
 * Compares names in the user's language, and numbers in them by value: "World 2" comes before "World 10".
 * The collator is created on first use, as that takes time and the first page does not need it.
 */
export const compareNames = (one: string, other: string) => (collator ??= new Intl.Collator(undefined, { numeric: true })).compare(one, other)
