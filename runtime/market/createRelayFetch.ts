import { Readable } from 'node:stream'
import type { LauncherProtocolHandler } from '../core/protocol/LauncherProtocolHandler.ts'
import { limitAnswer } from '../core/protocol/readWhole.ts'
import { unlessAborted } from '../core/tasks/unlessAborted.ts'

/** Creates a `fetch` that sends requests through the protocol handlers, like those of pages. `pluginMarketRelay` adds the keys for the markets. */
export function createRelayFetch(protocol: LauncherProtocolHandler): typeof fetch {
  return async (address, { method, headers, body, signal } = {}) => {
    signal?.throwIfAborted()
    const answered = protocol.handle({
      method,
      url: String(address),
      headers: Object.fromEntries(new Headers(headers)),
      body: body as Uint8Array | string | undefined,
      signal: signal ?? undefined,
    })
    const answer = await unlessAborted(answered, signal)
    const content = answer.body instanceof Readable ? Readable.toWeb(answer.body) : answer.body
    return limitAnswer(new Response(content as BodyInit | undefined, { status: answer.status, headers: answer.headers }))
  }
}
