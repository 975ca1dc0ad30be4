import { json, type WorldAnswer } from '../answer.ts'
import type { WorldRequest } from '../World.ts'

/** An error that a stand-in for a market's API returns, with its HTTP status. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

interface Call {
  /** Parts of the request's path that match the placeholders in the operation's pattern. */
  ids: string[]
  query: URLSearchParams
  body: any
  request: WorldRequest
}

type Operation = (call: Call) => unknown

/**
 * Creates a stand-in for a market's API from its operations, such as "GET /v2/project/*". An operation without a result answers
 * with status 204.
 */
export function createRouter(operations: Record<string, Operation>) {
  const routes = Object.entries(operations).map(([route, operation]) => {
    const [method, path] = route.split(' ') as [string, string]
    return { method, path: new RegExp(`^${path.replaceAll('*', '([^/]+)')}$`), operation }
  })
  return (request: WorldRequest): WorldAnswer => {
    const { pathname, searchParams } = request.url
    const route = routes.find(({ method, path }) => method === request.method && path.test(pathname))
    if (!route) return json({ error: 'not_found', description: `No operation ${request.method} ${pathname}` }, 404)
    try {
      for (const [name, value] of searchParams) if (!value) throw new Refusal(400, `${name} has no value`)
      const ids = route.path.exec(pathname)!.slice(1).map(decodeURIComponent)
      const body = request.headers['content-type'] === 'application/json' ? JSON.parse(request.body.toString()) : undefined
      const answer = route.operation({ ids, query: searchParams, body, request })
      return answer === undefined ? { status: 204 } : json(answer)
    } catch (error) {
      const status = error instanceof Refusal ? error.status : 400
      return json({ error: 'refused', description: (error as Error).message }, status)
    }
  }
}

/** Returns a required value of a body or query. Fails with status 400 if it is missing. */
export function need<Value>(value: Value | null | undefined, name: string): Value {
  if (value === undefined || value === null) throw new Refusal(400, `${name} is missing`)
  return value
}

export function found<Value>(value: Value | undefined): Value {
  if (value === undefined) throw new Refusal(404, 'not found')
  return value
}
