import { Readable } from 'node:stream'

export type ProtocolBody = Readable | Uint8Array | string

export interface ProtocolRequest {
  method: string
  url: URL
  headers: Record<string, string>
  body?: ProtocolBody
  /** Aborted when the answer is no longer wanted. A handler that forwards the request has to forward the signal, too. */
  signal?: AbortSignal
}

export interface ProtocolResponse {
  /** HTTP status. Set by the handler that answers the request. */
  status?: number
  headers: Record<string, string>
  body?: ProtocolBody
}

export type ProtocolInput = Omit<Partial<ProtocolRequest>, 'url'> & { url: string | URL }

export type ProtocolAnswer = ProtocolResponse & { status: number }

/** Closes the stream of an answer that is not read, and with it the file or connection. */
export function dropAnswer({ body }: ProtocolResponse) {
  if (body instanceof Readable) body.destroy()
}

export interface ProtocolContext {
  request: ProtocolRequest
  /** The answer to the request, shared by all handlers. A later one may overwrite the fields. */
  response: ProtocolResponse
  /** Passes another request to the handlers, to use its answer for this one. */
  handle(context: ProtocolContext): Promise<void>
}

/** Answers a request by setting fields of `context.response`, or leaves it to the next handler. */
type ProtocolHandler = (context: ProtocolContext) => unknown

/** Passes requests to the handler for their URL scheme. Schemes are registered without the colon. */
export class LauncherProtocolHandler {
  private readonly handlers: { scheme: string; handler: ProtocolHandler }[] = []
  private readonly sinks = new Map<string, ProtocolHandler>()

  /** @param sink whether the handler runs after all others of its scheme, such as the one that sends the request to the internet */
  registerHandler(scheme: string, handler: ProtocolHandler, sink = false) {
    if (!sink) {
      this.handlers.push({ scheme, handler })
      return
    }
    if (this.sinks.has(scheme)) throw new TypeError(`Handler for protocol ${scheme} already registered`)
    this.sinks.set(scheme, handler)
  }

  /** @param request a URL without a scheme belongs to the launcher itself */
  async handle({ method = 'GET', url, headers = {}, body, signal }: ProtocolInput): Promise<ProtocolAnswer> {
    const context: ProtocolContext = {
      request: { method, url: new URL(url, 'tarq://launcher'), headers, body, signal },
      response: { headers: {} },
      handle: (other) => this.dispatch(other),
    }
    await this.dispatch(context)
    return { ...context.response, status: context.response.status ?? 404 }
  }

  private async dispatch(context: ProtocolContext) {
    const scheme = context.request.url.protocol.slice(0, -1)
    for (const entry of this.handlers) {
      if (entry.scheme === scheme) await entry.handler(context)
    }
    await this.sinks.get(scheme)?.(context)
  }
}
