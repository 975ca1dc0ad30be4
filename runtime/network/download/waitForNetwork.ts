import { setMaxListeners } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { flattenErrors } from '../../core/errors/joinErrors.ts'
import type { ProbeOption } from '../ConnectionPool.ts'
import { forgetServers, getKnownServers } from '../heardServers.ts'
import type { Dispatcher } from '../undici.ts'
import type { DownloadFileOptions } from './DownloadOptions.ts'

/** Maximum time that downloads wait for the network, in ms. A router takes two or three minutes to restart. */
const OUTAGE_TIMEOUT = 5 * 60_000
/** Interval for asking servers whether the network is back, in ms. */
const INTERVAL = 1000
/** Timeout for asking a server whether the network is back, in ms. For the first request, only the HTTP client's own timeouts apply. */
const ANSWER_TIMEOUT = 3000

/** Downloads that wait for the network, with the servers that each knows. */
const waiting = new Set<{ servers: string[]; onWaiting(): void }>()
let outage: Promise<boolean> | undefined

/** Whether the connection failed, and not the server, the disk or a check of the file. */
export const isLost = (error: unknown): boolean =>
  flattenErrors([error]).some((failure) => {
    const { code = '', statusCode, unreachable } = Object(failure)
    return !statusCode && (!!unreachable || /^(UND_ERR_(SOCKET|\w+_TIMEOUT)|ECONN|ENET|EHOST|ENOTFOUND|EAI_|EPIPE|ETIMEDOUT)/.test(code))
  })

/**
 * Waits while no known server answers, neither the recently heard ones nor those that may have the file. All downloads wait
 * together.
 * @param since start of the download, from `performance.now()`
 * @returns whether the network was away and is back. If it was never away, the server caused the failure
 */
export async function waitForNetwork(
  { url, dispatcher, abortSignal, onWaiting = () => {} }: Pick<DownloadFileOptions, 'url' | 'dispatcher' | 'abortSignal' | 'onWaiting'>,
  since: number,
): Promise<boolean> {
  const known = getKnownServers(since).filter(isRemote)
  if (known.length === 0 || abortSignal?.aborted) return false
  const own = [url].flat().map((address) => tryParseUrl(address)?.origin ?? '')
  const place = { servers: [...known, ...own.filter(isRemote)], onWaiting }
  waiting.add(place)
  outage ??= followOutage(dispatcher).finally(() => (outage = undefined))
  const stopped = createPromiseSignal<boolean>()
  const stop = () => stopped.resolve(false)
  if (abortSignal) setMaxListeners(0, abortSignal)
  abortSignal?.addEventListener('abort', stop)
  try {
    return await Promise.race([outage, stopped])
  } finally {
    waiting.delete(place)
    abortSignal?.removeEventListener('abort', stop)
  }
}

/** Excludes the launcher's own server for files of friends, which also answers without a network. */
const isRemote = (origin: string) => !!origin && !origin.startsWith('http://localhost:')

async function followOutage(dispatcher: Dispatcher): Promise<boolean> {
  const answer = createPromiseSignal<boolean>()
  const askAll = async (stop?: AbortSignal) => {
    const servers = new Set([...waiting].flatMap((place) => place.servers))
    await Promise.any([...servers].map((server) => ask(server, dispatcher, stop)))
    answer.resolve(!!stop)
  }
  // Some servers always take long, so the first request has only the HTTP client's own timeouts. If a later one is answered
  // before it, the network was away.
  askAll().catch(() => {})
  // Counts rounds instead of time, as the computer may sleep meanwhile.
  for (let waited = 0; waited < OUTAGE_TIMEOUT && waiting.size > 0; waited += INTERVAL) {
    const outcome = await Promise.race([answer, sleep(INTERVAL, undefined)])
    if (outcome !== undefined) return outcome
    for (const { onWaiting } of waiting) onWaiting()
    // A connection from before the network's return may never bring an answer, so ask again on new ones.
    askAll(AbortSignal.timeout(ANSWER_TIMEOUT)).catch(() => {})
  }
  if (waiting.size > 0) forgetServers()
  return false
}

/** Asks a server whether it can be reached. Rejects if there is no answer of any kind. */
async function ask(origin: string, dispatcher: Dispatcher, signal?: AbortSignal): Promise<void> {
  const options: ProbeOption = { isProbe: true }
  try {
    const { body } = await dispatcher.request({ origin, path: '/', method: 'HEAD', signal, ...options })
    body.on('error', () => {}).resume()
  } catch (error) {
    // An error with a status, such as a network's sign-in page, shows that there is a network.
    if (!(error as { statusCode?: number }).statusCode) throw error
  }
}
