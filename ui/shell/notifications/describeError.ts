import { isCancelled, isExceptionOf, NetworkException } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import type { WorkName } from '#shared/tasks/WorkName'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { errorTexts } from './errorTexts.js'
import { ExplainedFailure } from './ExplainedFailure.ts'
import { describeRefusal, readRefusal, type Translate } from './refusals.ts'

const MESSAGES: Partial<Record<NetworkExceptionCode, string>> = {
  [NetworkExceptionCode.CONNECTION_TIMED_OUT]: 'errors.ConnectTimeoutError',
  [NetworkExceptionCode.DNS_NOTFOUND]: 'errors.DNSNotFoundError',
  [NetworkExceptionCode.CONNECTION_CLOSED]: 'errors.SocketError',
  [NetworkExceptionCode.CONNECTION_RESET]: 'errors.SocketError',
  [NetworkExceptionCode.SOCKET_NOT_CONNECTED]: 'errors.SocketError',
}

/** All that browsers tell of a request without an answer, and the main process of many, also when an answer breaks off. */
const SILENCE = /^(Failed to fetch|fetch failed|terminated|signal timed out|(Headers|Body) Timeout Error|The operation was aborted due to timeout)$/

/** So many reasons are enough to understand. */
const MANY = 3

/** The texts of the pages, as `useI18n` gives them. */
export interface Texts {
  t: Translate
  te(key: string, language: string): boolean
}

/** What an error may tell. All that a service throws comes to the page as a record. */
interface KnownFields {
  name?: string
  message?: string
  errors?: unknown
  files?: string[]
  reason?: unknown
  /** Of an exception. */
  exception?: { type?: string; path?: string }
  path?: string
  /** What the system says. */
  code?: string
  /** What was going on with a download, and from where. */
  phase?: string
  url?: string
  /** What a server has to say to the player. */
  errorMessage?: string
  /** What still works on the files. */
  task?: WorkName
  /** What has failed before. */
  origin?: unknown
}

/** Says what went wrong, in the user's language if there is a text for it. Nothing went wrong with what they have cancelled. */
export function describeError(error: unknown, texts: Texts): string {
  return !error || isCancelled(error) ? '' : (explainError(error, texts) ?? texts.t('errors.Unexplained'))
}

/** The text for an error, or for what lies behind it. Without one, the error's own message, which is in English. */
export function explainError(error: unknown, texts: Texts): string | undefined {
  if (typeof error === 'string') return error
  const { t } = texts
  const { errors = error, files, reason, phase, url = '', errorMessage, origin, message } = Object(error) as KnownFields
  // Several things failed at once, such as every place from which a file can be had.
  if (Array.isArray(errors)) return describeKinds(errors, texts)
  if (files && reason) return [...files.slice(0, MANY), ...(files.length > MANY ? ['…'] : []), describeReason(reason, texts)].join('\n')
  if (error instanceof ExplainedFailure) return [t(error.key, error.values), error.cause ? describeError(error.cause, texts) : ''].filter(Boolean).join('\n')
  const trouble = describeNetworkFailure(error, t)
  if (trouble) return trouble
  const source = phase === 'validate' && tryParseUrl(url)?.hostname
  if (source) return t('errors.DamagedFile', { server: source })
  return describeByName(Object(error), texts) ?? errorMessage ?? (origin ? explainError(origin, texts) : undefined) ?? (message || undefined)
}

/** Why files could not be had. */
function describeReason(reason: unknown, texts: Texts): string {
  const isGone = [reason].flat().every((each) => readRefusal(each)?.status === 404)
  return isGone ? texts.t('errors.MarketFileGoneError') : describeError(reason, texts)
}

/** The text for what the error, or the system, calls itself. What stops a launch has a dialog with texts of its own. */
function describeByName(error: KnownFields, { t, te }: Texts): string | undefined {
  const { name, code, path, exception, task } = error
  const keys = [exception?.type, name, code].flatMap((each) =>
    each ? [errorTexts[each], `errors.${each}`, `launchBlocked.${each}`, `launchBlocked.${each}.title`] : [],
  )
  const key = keys.find((each) => each && te(each, 'en'))
  const file = (exception?.path ?? path)?.split(/[/\\]/).at(-1)
  return key && t(key, { file, ...error, ...exception, task: task && t(task.path, task.param) })
}

function describeNetworkFailure(error: unknown, translate: Translate): string | undefined {
  const refusal = readRefusal(error)
  if (refusal) return describeRefusal(refusal, translate)
  const { unreachable = '', message = '' } = Object(error) as { unreachable?: string; message?: string }
  const server = tryParseUrl(unreachable)?.hostname
  if (server) return translate('errors.ServerUnreachable', { server })
  if (isExceptionOf(NetworkException, error)) return translate(MESSAGES[error.exception.code] ?? 'errors.NoNetwork')
  return SILENCE.test(message) ? translate('errors.NoNetwork') : undefined
}

/** Whether a server did not answer as it should. What was asked for may be fine. */
export const isNetworkFailure = (error: unknown) => !!describeNetworkFailure(error, (key) => key)

/**
 * One failure of each kind is enough to understand: a network without a connection fails for every server. What a page explains
 * without such a cause is each time about something else.
 */
function describeKinds(errors: unknown[], texts: Texts): string {
  const kinds = errors.map((error) => describeError(error, error instanceof ExplainedFailure && !error.cause ? texts : { ...texts, t: (key) => key }))
  const different = errors.filter((_, index) => kinds.indexOf(kinds[index]!) === index)
  return different
    .slice(0, MANY)
    .map((error) => describeError(error, texts))
    .join('\n')
}
