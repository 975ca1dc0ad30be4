import { randomBytes } from 'node:crypto'
import { AnyError } from '#shared/exceptions/AnyError'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherApp } from '../core/LauncherApp.ts'
import type { ProtocolResponse } from '../core/protocol/LauncherProtocolHandler.ts'

interface PendingSignIn {
  /** Comes back with the browser's answer, and so tells it from a web page that only pretends to bring one. */
  state: string
  code: PromiseSignal<string>
}

/** Lets users sign in on a web page, in their own browser, which then brings a code back to the launcher. */
export class BrowserSignIn {
  #pending?: PendingSignIn

  /** @param path where the launcher's local server takes what the browser brings */
  constructor(
    private readonly app: LauncherApp,
    path: string,
  ) {
    app.protocol.registerHandler('tarq', ({ request: { url }, response }) => {
      if (url.host === 'launcher' && url.pathname === path) this.#receive(url.searchParams, response)
    })
  }

  /**
   * @param page where the user signs in; it is given its `state`
   * @param onOpen hears the whole address, for users whose browser does not open by itself
   */
  async askForCode(page: URL, signal?: AbortSignal, onOpen?: (address: string) => void): Promise<string> {
    const signIn: PendingSignIn = { state: randomBytes(16).toString('hex'), code: createPromiseSignal() }
    const giveUp = () => signIn.code.reject(new AnyError('AuthCodeTimeoutError', 'Timeout to wait the auth code! Please try again later!'))
    // A user who starts once more has lost the first page.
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
      // Plain text, since anybody may have written it.
      Object.assign(response.headers, { 'content-type': 'text/plain; charset=utf-8', 'x-content-type-options': 'nosniff' })
      response.body = text
    }
    const signIn = this.#pending
    // Of a page that is still open from before, or of somebody who only pretends.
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
