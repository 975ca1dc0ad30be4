import { randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import type { Protocol } from 'puppeteer-core'
import type { CDPSession } from 'puppeteer-core/internal/api/CDPSession.js'
import { decode, encode } from '../page/copying.ts'
import { BINDING, PAGE_OBJECT, type HostMessage, type PageMessage, type PageObject } from '../page/messages.ts'

/** Browsers take a second for a few megabytes on their control channel. A page fetches them in a hundredth of that. */
const LONG_MESSAGE = 100_000

/** What pages say, each kind of message as an event of its own. */
type PageConnectionEvents = { [Type in PageMessage['type']]: [message: Extract<PageMessage, { type: Type }>] } & {
  /** A page of the expected origin begins in the window. */
  started: []
}

type Answer = (message: HostMessage) => void

/**
 * Carries messages between the main process and the main page of one window. Browsers hand the way to the host to
 * every frame that the window shows, foreign ones too: only what the window's own page on the expected origin says
 * is heard, and only that page hears anything.
 */
export class PageConnection extends EventEmitter<PageConnectionEvents> {
  /** Where scripts of the expected page run; nothing while the window shows another page. */
  private page?: Protocol.Runtime.ExecutionContextId
  private outgoing: string[] = []
  private isSending = false
  /** The messages that the page is fetching, by their address. */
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

  /** @param program the text that runs in every page of the expected origin before anything else */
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

  /** A way to answer the page that shows now, and no page that comes after it. */
  getAnswer(): Answer {
    const page = this.page
    return (message) => {
      if (page === this.page) this.post(message)
    }
  }

  /** Calls a member of the object that the page keeps for the host. */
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

  /** While a page works on what it got, new messages gather and then go together. */
  private async send() {
    this.isSending = true
    while (this.outgoing.length) {
      const messages = this.outgoing
      this.outgoing = []
      // A page that has just gone needs no messages.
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
      // A page can forbid itself to fetch anything.
      await this.call('receive', messages)
    } finally {
      this.offered.delete(url)
    }
  }

  /** What the page fetches, if the address is that of messages. */
  getOffered(url: string): string | undefined {
    return this.offered.get(url)
  }
}
