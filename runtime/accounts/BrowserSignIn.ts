import { randomBytes } from 'node:crypto'
import { AnyError } from '#shared/exceptions/AnyError'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherApp } from '../core/LauncherApp.ts'
import type { ProtocolResponse } from '../core/protocol/LauncherProtocolHandler.ts'

interface PendingSignIn {
  /** Random value that the browser has to send back after the sign-in. A forged answer does not contain it. */
  state: string
  code: PromiseSignal<string>
}

/** Lets users sign in on a web page in their own browser, which then sends a code to the launcher's local server. */
export class BrowserSignIn {
  #pending?: PendingSignIn

  /** @param path of the URL at which the local server gets the browser's answer */
  constructor(
    private readonly app: LauncherApp,
    path: string,
  ) {
    app.protocol.registerHandler('tarq', ({ request: { url }, response }) => {
      if (url.host === 'launcher' && url.pathname === path) this.#receive(url.searchParams, response)
    })
  }

  /**
   * Opens a sign-in page in the browser, and returns the code that the page sends back.
   * @param onOpen gets the whole URL, for users whose browser does not open
   */
  async askForCode(page: URL, signal?: AbortSignal, onOpen?: (address: string) => void): Promise<string> {
    const signIn: PendingSignIn = { state: randomBytes(16).toString('hex'), code: createPromiseSignal() }
    const giveUp = () => signIn.code.reject(new AnyError('AuthCodeTimeoutError', 'Timeout to wait the auth code! Please try again later!'))
    // The user has started another sign-in, so the previous page no longer counts.
    this.#pending?.code.reject(new AnyError('AuthCodeTimeoutError', 'Another sign-in has taken the place of this one.'))
    this.#pending = signIn

    page.searchParams.set('state', signIn.state)
    signal?.addEventListener('abort', giveUp)
    if (signal?.aborted) giveUp()
    else {
      onOpen?.(page.href)
      void this.app.shell.openInBrowser(page.href)
    }
    try {
      return await signIn.code.promise
    } finally {
      signal?.removeEventListener('abort', giveUp)
      if (this.#pending === signIn) this.#pending = undefined
    }
  }

  #receive(answer: URLSearchParams, response: ProtocolResponse) {
    const say = (status: number, text: string) => {
      response.status = status
      // Any web page could have written the text, so it must not be shown as HTML.
      Object.assign(response.headers, { 'content-type': 'text/plain; charset=utf-8', 'x-content-type-options': 'nosniff' })
      response.body = text
    }
    const signIn = this.#pending
    // The browser's answer comes from an outdated sign-in page, or is forged.
    if (!signIn || answer.get('state') !== signIn.state) return say(410, this.app.controller.getOldSignInText())
    this.#pending = undefined
    const error = answer.get('error')
    const description = answer.get('error_description') || error || ''
    if (error) {
      say(200, description)
      signIn.code.reject(new AnyError('SignInRefusedError', description, undefined, { error }))
    } else {
      response.status = 200
      response.headers['content-type'] = 'text/html'
      response.body = this.app.controller.getLoginSuccessHTML()
      signIn.code.resolve(answer.get('code') ?? '')
    }
    void this.app.controller.requireFocus()
  }
}
