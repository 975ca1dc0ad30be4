/** Default values for fields that a market's answer omits or has as null. A list is described by one blank item. */
export type Blank<Value> = Value extends (infer Item)[]
  ? [Blank<Item>]
  : Value extends object
    ? { [Name in keyof Value]?: Blank<NonNullable<Value[Name]>> }
    : Value

/** Adds default values to an answer, as markets omit lists and texts that their API promises. */
export function fillAnswer<Answer>(answer: unknown, blank: Blank<Answer>): Answer {
  return fill(answer, blank) as Answer
}

/** Whether an answer has any of the expected fields. A proxy or a sign-in page may answer in the market's place, also in JSON. */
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
