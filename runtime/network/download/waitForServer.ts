import { setMaxListeners } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { flattenErrors } from '../../core/errors/joinErrors.ts'
import type { AnswerTimeoutOption, ProbeOption } from '../ConnectionPool.ts'
import { forgetServer } from '../heardServers.ts'
import type { NoRetryOption } from '../retryDecision.ts'
import type { Dispatcher } from '../undici.ts'
import { isAway } from '../unreachable.ts'

/** In milliseconds. A router takes two or three minutes to start again. */
const PATIENCE = 5 * 60_000
const INTERVAL = 1000
const ANSWER_TIMEOUT = 3000

interface Outage {
  end: Promise<boolean>
  /** Those who wait, each with what is called every second meanwhile. */
  waiting: Set<() => void>
}

/** By the server that is away, and those that may stand in for it. */
const outages = new Map<string, Outage>()

/** Whether the connection has failed. Whatever a server answers is no such failure, nor is what the disk or a digest says. */
export const isLost = (error: unknown): boolean =>
  flattenErrors([error]).some((failure) => {
    const { code = '', statusCode, unreachable } = Object(failure)
    return !statusCode && (!!unreachable || /^(UND_ERR_(SOCKET|\w+_TIMEOUT)|ECONN|ENET|EHOST|ENOTFOUND|EAI_|EPIPE|ETIMEDOUT)/.test(code))
  })

/**
 * Waits for a server that was answering until its connections broke, together with all others who want something of it.
 * @param others addresses at servers that may be asked instead
 * @param onWaiting called every second while nobody answers
 * @returns whether it is there again. If only another server answers, that is told at once
 */
export async function waitForServer(
  url: string,
  others: string[],
  dispatcher: Dispatcher,
  stop: AbortSignal | undefined,
  onWaiting = () => {},
): Promise<boolean> {
  const key = [url, ...others].map((address) => tryParseUrl(address)?.origin).join()
  let outage = outages.get(key)
  if (!outage) {
    const waiting = new Set<() => void>()
    const end = followOutage(url, others, dispatcher, waiting).then((isBack) => {
      outages.delete(key)
      if (!isBack && waiting.size > 0) forgetServer(tryParseUrl(url)?.origin ?? '')
      return isBack
    })
    outage = { waiting, end }
    outages.set(key, outage)
  }
  const stopped = createPromiseSignal<boolean>()
  const giveUp = () => stopped.resolve(false)
  const tell = () => onWaiting()
  outage.waiting.add(tell)
  if (stop) setMaxListeners(0, stop)
  stop?.addEventListener('abort', giveUp)
  try {
    return await Promise.race([outage.end, stopped])
  } finally {
    outage.waiting.delete(tell)
    stop?.removeEventListener('abort', giveUp)
  }
}

async function followOutage(url: string, others: string[], dispatcher: Dispatcher, waiting: Set<() => void>): Promise<boolean> {
  let waited = 0
  do {
    const begin = performance.now()
    const [isBack, ...stands] = await Promise.all([url, ...others].map((address) => doesAnswer(address, dispatcher)))
    if (isBack) return true
    // The network may have come back between the two questions.
    if (stands.includes(true)) return doesAnswer(url, dispatcher)
    for (const tell of waiting) tell()
    await sleep(INTERVAL)
    // The machine may sleep meanwhile.
    waited += Math.min(performance.now() - begin, INTERVAL + ANSWER_TIMEOUT)
  } while (waited < PATIENCE && waiting.size > 0)
  return false
}

async function doesAnswer(address: string, dispatcher: Dispatcher): Promise<boolean> {
  const limits: AnswerTimeoutOption & ProbeOption & NoRetryOption = { answerTimeout: ANSWER_TIMEOUT, isProbe: true, noRetry: { value: true } }
  try {
    const { origin, pathname, search } = new URL(address)
    const { statusCode, body } = await dispatcher.request({ origin, path: pathname + search, method: 'HEAD', ...limits })
    body.on('error', () => {}).resume()
    return !isAway(statusCode)
  } catch (error) {
    return !!(error as { statusCode?: number }).statusCode
  }
}
