import { Readable } from 'node:stream'

export type ProtocolBody = Readable | Uint8Array | string

export interface ProtocolRequest {
  method: string
  url: URL
  headers: Record<string, string>
  body?: ProtocolBody
  /** Tells that the answer is wanted no more. Whoever passes the request on passes this on, too. */
  signal?: AbortSignal
}

export interface ProtocolResponse {
  /** Set by whoever answers the request. */
  status?: number
  headers: Record<string, string>
  body?: ProtocolBody
}

/** A request as callers write it: all but the address may be left out. */
export type ProtocolInput = Omit<Partial<ProtocolRequest>, 'url'> & { url: string | URL }

export type ProtocolAnswer = ProtocolResponse & { status: number }

/** For an answer that nobody will read: its stream would hold a file or a connection for ever. */
export function dropAnswer({ body }: ProtocolResponse) {
  if (body instanceof Readable) body.destroy()
}

export interface ProtocolContext {
  request: ProtocolRequest
  /** Shared by all handlers of the request: a later one may overwrite what an earlier one set. */
  response: ProtocolResponse
  /** Runs another context through the handlers, to answer this request with the answer to another one. */
  handle(context: ProtocolContext): Promise<void>
}

/** Answers a request by setting fields of `context.response`, or leaves it to the next one. */
type ProtocolHandler = (context: ProtocolContext) => unknown

/** Routes every address that the launcher answers itself or passes on. Schemes are written without their colon. */
export class LauncherProtocolHandler {
  private readonly handlers: { scheme: string; handler: ProtocolHandler }[] = []
  private readonly sinks = new Map<string, ProtocolHandler>()

  /** @param sink whether the handler comes after all others of its scheme, such as the one that goes to the network */
  registerHandler(scheme: string, handler: ProtocolHandler, sink = false) {
    if (!sink) {
      this.handlers.push({ scheme, handler })
      return
    }
    if (this.sinks.has(scheme)) throw new TypeError(`Handler for protocol ${scheme} already registered`)
    this.sinks.set(scheme, handler)
  }

  /** @param request an address without a scheme is one of the launcher's own */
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
