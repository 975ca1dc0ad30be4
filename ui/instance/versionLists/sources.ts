// Most lists can be had from two places: from those who make the versions, and from a community mirror.

export async function fetchJson<Answer>(url: string, signal?: AbortSignal): Promise<Answer> {
  const response = await fetch(url, { signal })
  if (!response.ok) throw new Error(`Failed to load ${url}`)
  return response.json()
}

/** What is there first. A failure counts only when both fail. */
export async function takeFirst<Answer>(official: Promise<Answer>, mirror: Promise<Answer>): Promise<Answer> {
  try {
    return await Promise.any([official, mirror])
  } catch (error) {
    const { errors } = error as AggregateError
    throw new AggregateError(errors, [...new Set(errors.map((each) => each?.message ?? each))].join('\n'))
  }
}

/** The official answer, however late. The mirror's serves only in its absence. */
export async function preferOfficial<Answer>(official: Promise<Answer>, mirror: Promise<Answer>): Promise<Answer> {
  // It may fail while nobody asks for it yet.
  mirror.catch(() => {})
  return official.catch((error) => mirror.catch(() => Promise.reject(error)))
}
