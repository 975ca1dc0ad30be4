/** What the fields of an answer are when a market leaves them out or says null. A list is described by one of its items. */
export type Blank<Value> = Value extends (infer Item)[]
  ? [Blank<Item>]
  : Value extends object
    ? { [Name in keyof Value]?: Blank<NonNullable<Value[Name]>> }
    : Value

/**
 * Strangers fill the markets, and their records have gaps where lists and texts are promised. Filled where they arrive, a
 * gap costs one field, and nobody else has to look for it.
 */
export function fillAnswer<Answer>(answer: unknown, blank: Blank<Answer>): Answer {
  return fill(answer, blank) as Answer
}

/** Whether an answer has anything of what was asked for. Whoever answers in place of a market may do so in JSON, too. */
export function isAnswer(answer: unknown, blank: unknown): boolean {
  if (Array.isArray(blank)) return Array.isArray(answer)
  const names = Object.keys(Object(blank))
  return typeof answer === 'object' && !!answer && (names.length === 0 || names.some((name) => name in answer))
}

function fill(value: unknown, blank: unknown): unknown {
  if (Array.isArray(blank)) return Array.isArray(value) ? value.filter((item) => !isMissing(item)).map((item) => fill(item, blank[0])) : []
  if (typeof blank !== 'object') return isMissing(value) ? blank : value
  const record = { ...(typeof value === 'object' ? value : {}) } as Record<string, unknown>
  for (const [name, inner] of Object.entries(blank!)) record[name] = fill(record[name], inner)
  return record
}

const isMissing = (value: unknown) => value === null || value === undefined
