import { AnswerError, readJson } from '#shared/network/readJson'

// Requests for lists of versions. Most lists have two sources: the official server and a community mirror.

/**
 * Fetches a list, or a record with the list in the field `name`. Fails if there is none: a network's sign-in page, for example, may also
 * answer with JSON, which must not be cached as a list.
 */
export async function fetchList<Answer>(url: string, signal?: AbortSignal, name?: keyof Answer): Promise<Answer> {
  const response = await fetch(url, { signal })
  const answer = await readJson<Answer>(response, url)
  if (!Array.isArray(name ? answer?.[name] : answer)) throw new AnswerError(`There is no list at ${url}`, url, response.status)
  return answer
}

/** Returns the first successful answer. Fails only if both requests fail. */
export const takeFirst = <Answer>(official: Promise<Answer>, mirror: Promise<Answer>): Promise<Answer> => Promise.any([official, mirror])

/** Returns the official answer, even if it comes later. The mirror's answer is used only if the official request fails. */
export async function preferOfficial<Answer>(official: Promise<Answer>, mirror: Promise<Answer>): Promise<Answer> {
  // If the mirror's request fails first, this avoids an unhandled rejection.
  mirror.catch(() => {})
  return official.catch((error) => mirror.catch(() => Promise.reject(error)))
}
