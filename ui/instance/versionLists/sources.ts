import { AnswerError, readJson } from '#shared/network/readJson'

// Most lists can be had from two places: from those who make the versions, and from a community mirror.

/**
 * Gives a list, or the record that has it under this name. Whoever answers in place of a server may do so in JSON, too:
 * taken for a list, that would be remembered, and break whatever shows it.
 */
export async function fetchList<Answer>(url: string, signal?: AbortSignal, name?: keyof Answer): Promise<Answer> {
  const response = await fetch(url, { signal })
  const answer = await readJson<Answer>(response, url)
  if (!Array.isArray(name ? answer?.[name] : answer)) throw new AnswerError(`There is no list at ${url}`, url, response.status)
  return answer
}

/** What is there first. A failure counts only when both fail. */
export const takeFirst = <Answer>(official: Promise<Answer>, mirror: Promise<Answer>): Promise<Answer> => Promise.any([official, mirror])

/** The official answer, however late. The mirror's serves only in its absence. */
export async function preferOfficial<Answer>(official: Promise<Answer>, mirror: Promise<Answer>): Promise<Answer> {
  // It may fail while nobody asks for it yet.
  mirror.catch(() => {})
  return official.catch((error) => mirror.catch(() => Promise.reject(error)))
}
