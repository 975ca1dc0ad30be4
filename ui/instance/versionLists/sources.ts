import { readJson } from '#shared/network/readJson'

// Most lists can be had from two places: from those who make the versions, and from a community mirror.

export async function fetchJson<Answer>(url: string, signal?: AbortSignal): Promise<Answer> {
  return readJson(await fetch(url, { signal }), url)
}

/** What is there first. A failure counts only when both fail. */
export const takeFirst = <Answer>(official: Promise<Answer>, mirror: Promise<Answer>): Promise<Answer> => Promise.any([official, mirror])

/** The official answer, however late. The mirror's serves only in its absence. */
export async function preferOfficial<Answer>(official: Promise<Answer>, mirror: Promise<Answer>): Promise<Answer> {
  // It may fail while nobody asks for it yet.
  mirror.catch(() => {})
  return official.catch((error) => mirror.catch(() => Promise.reject(error)))
}
