import { randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import type { Protocol } from 'puppeteer-core'
import type { CDPSession } from 'puppeteer-core/internal/api/CDPSession.js'
import { decode, encode } from '../page/copying.ts'
import { BINDING, PAGE_OBJECT, type HostMessage, type PageMessage, type PageObject } from '../page/messages.ts'

/** From this length on, in characters, the page fetches messages by http: the control channel takes a hundred times longer. */
const LONG_MESSAGE = 100_000

type PageConnectionEvents = { [Type in PageMessage['type']]: [message: Extract<PageMessage, { type: Type }>] } & {
  /** A page of the expected origin has started in the window. */
  started: []
}

type Answer = (message: HostMessage) => void

/**
 * Carries messages between the main process and the main page of a window. Browsers also offer the connection to embedded frames,
 * so messages are only accepted from, and sent to, the main page on the expected origin.
 */
export class PageConnection extends EventEmitter<PageConnectionEvents> {
  /** Script context of the expected page; undefined while the window shows another page. */
  private page?: Protocol.Runtime.ExecutionContextId
  private outgoing: string[] = []
  private isSending = false
  /** Messages that the page is about to fetch, by URL. */
  private readonly offered = new Map<string, string>()

  constructor(
    private readonly session: CDPSession,
    private readonly mainFrame: Protocol.Page.FrameId,
    private readonly origin: string,
  ) {
    super()
    session.on('Runtime.executionContextCreated', ({ context }) => this.follow(context))
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (executionContextId === this.page) this.page = undefined
    })
    session.on('Runtime.executionContextsCleared', () => (this.page = undefined))
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== BINDING || executionContextId !== this.page) return
      const message: PageMessage = decode(payload)
      this.emit(message.type, message as any)
    })
  }

  /**
   * Makes the window's pages ready to exchange messages with the launcher.
   * @param program script that runs in every page of the expected origin before anything else
   */
  async install(program: string) {
    const source = `if (window === window.top && location.origin === ${JSON.stringify(this.origin)}) {\n${program}\n}`
    await Promise.all([
      this.session.send('Runtime.enable'),
      this.session.send('Runtime.addBinding', { name: BINDING }),
      this.session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    ])
  }

  post(message: HostMessage) {
    if (!this.page) return
    this.outgoing.push(encode(message))
    if (!this.isSending) void this.send()
  }

  /** Returns a function that answers the current page, but no page that is loaded later. */
  getAnswer(): Answer {
    const page = this.page
    return (message) => {
      if (page === this.page) this.post(message)
    }
  }

  async call<Name extends keyof PageObject>(name: Name, ...args: Parameters<PageObject[Name]>): Promise<Protocol.Runtime.RemoteObject> {
    const { result, exceptionDetails } = await this.session.send('Runtime.callFunctionOn', {
      functionDeclaration: `(...args) => ${PAGE_OBJECT}.${name}(...args)`,
      executionContextId: this.page,
      awaitPromise: true,
      arguments: args.map((value) => ({ value })),
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result
  }

  private follow({ id, origin, auxData }: Protocol.Runtime.ExecutionContextDescription) {
    if (auxData.frameId !== this.mainFrame || !auxData.isDefault) return
    this.page = origin === this.origin ? id : undefined
    this.outgoing = []
    if (this.page) this.emit('started')
  }

  /** While the page handles messages, new ones are collected and then sent together. */
  private async send() {
    this.isSending = true
    while (this.outgoing.length) {
      const messages = this.outgoing
      this.outgoing = []
      // The page has probably just been closed.
      await this.deliver(messages).catch(() => {})
    }
    this.isSending = false
  }

  private async deliver(messages: string[]) {
    const length = messages.reduce((sum, message) => sum + message.length, 0)
    if (length < LONG_MESSAGE) return this.call('receive', messages)
    const url = `${this.origin}/${randomUUID()}`
    this.offered.set(url, JSON.stringify(messages))
    try {
      await this.call('fetchMessages', url)
    } catch {
      // The page's security policy may forbid the request. Then the messages are sent over the control channel.
      await this.call('receive', messages)
    } finally {
      this.offered.delete(url)
    }
  }

  /** Messages that the page has been told to fetch at this URL, if there are any. */
  getOffered(url: string): string | undefined {
    return this.offered.get(url)
  }
}
