// Globals that exist in Node, in workers and in pages alike, so that shared code can use them.

declare class URL {
  /**
   * Throws a TypeError when `url` is relative and `base` is missing.
   */
  constructor(url: string, base?: string | URL)
  href: string
  readonly origin: string
  protocol: string
  /**
   * Includes a port other than the protocol's default, as in "a.example:8080"; `hostname` leaves
   * it out.
   */
  host: string
  hostname: string
  port: string
  pathname: string
  /**
   * Assigning percent-encodes "@" and "/", which `createUserId` needs to keep the host intact.
   */
  username: string
  search: string
  hash: string
  readonly searchParams: URLSearchParams
  toString(): string
}

declare class URLSearchParams implements Iterable<[string, string]> {
  constructor(init?: string | Record<string, string> | string[][])
  get(name: string): string | null
  has(name: string): boolean
  set(name: string, value: string): void
  append(name: string, value: string): void
  delete(name: string): void
  toString(): string
  [Symbol.iterator](): Iterator<[string, string]>
}

declare class TextEncoder {
  encode(text: string): Uint8Array
}

declare const console: {
  warn(...values: unknown[]): void
}

declare function structuredClone<Value>(value: Value): Value

/**
 * Node returns an object and browsers a number, so the result is only good for passing to
 * `clearTimeout`.
 */
declare function setTimeout(callback: () => void, milliseconds?: number): unknown
declare function clearTimeout(timer: unknown): void
declare function setInterval(callback: () => void, milliseconds?: number): unknown
declare function clearInterval(timer: unknown): void

declare class AbortSignal {
  readonly aborted: boolean
  readonly reason: unknown
  /**
   * The listener does not run if the signal has already aborted, so check `aborted` first.
   */
  addEventListener(name: 'abort', listener: () => void, options?: { signal?: AbortSignal }): void
}

declare class AbortController {
  readonly signal: AbortSignal
  abort(reason?: unknown): void
}

type BodyInit = string | ArrayBuffer

interface RequestInit {
  method?: string
  headers?: Record<string, string>
  body?: BodyInit
  signal?: AbortSignal
}

interface Response {
  readonly ok: boolean
  readonly status: number
  /**
   * The body can be read once, by either `text` or `json`.
   */
  text(): Promise<string>
  json(): Promise<unknown>
}

/**
 * Rejects when the connection fails or the signal aborts. A status such as 404 still resolves,
 * with `ok` false.
 */
declare function fetch(address: string, options?: RequestInit): Promise<Response>
