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

/**
 * Messages of failed requests, from browsers and the main process, when a server has not answered, or not completely. Nothing else
 * tells these errors apart.
 */
const SILENCE = /^(Failed to fetch|fetch failed|terminated|signal timed out|(Headers|Body) Timeout Error|The operation was aborted due to timeout)$/

/** Maximum number of files or reasons that one error message lists. */
const MANY = 3

export interface Texts {
  t: Translate
  te(key: string, language: string): boolean
}

/** Fields that an error may have. Errors of services arrive at the page as plain records. */
interface KnownFields {
  name?: string
  message?: string
  errors?: unknown
  files?: string[]
  reason?: unknown
  exception?: { type?: string; path?: string }
  path?: string
  /** Error code of the system, such as "EACCES". */
  code?: string
  /** Phase of a download in which it has failed, such as "validate". `url` is the download's URL. */
  phase?: string
  url?: string
  /** Text from a server for the user, such as from a sign-in service. */
  errorMessage?: string
  /** Running task that still uses the files that an operation would change. */
  task?: WorkName
  /** Earlier error that caused this one. */
  origin?: unknown
}

/** Returns the text that explains an error to the user. Empty if the user has cancelled the operation. */
export function describeError(error: unknown, texts: Texts): string {
  return !error || isCancelled(error) ? '' : (explainError(error, texts) ?? texts.t('errors.Unexplained'))
}

/** Explains an error, or else its cause. Without a text for either, returns the error's own message, which is in English. */
export function explainError(error: unknown, texts: Texts): string | undefined {
  if (typeof error === 'string') return error
  const { t } = texts
  const { errors = error, files, reason, phase, url = '', errorMessage, origin, message } = Object(error) as KnownFields
  // Some errors consist of several, such as one for each source of a file.
  if (Array.isArray(errors)) return describeKinds(errors, texts)
  if (files && reason) return [...files.slice(0, MANY), ...(files.length > MANY ? ['…'] : []), describeReason(reason, texts)].join('\n')
  if (error instanceof ExplainedFailure) return [t(error.key, error.values), error.cause ? describeError(error.cause, texts) : ''].filter(Boolean).join('\n')
  const trouble = describeNetworkFailure(error, t)
  if (trouble) return trouble
  const source = phase === 'validate' && tryParseUrl(url)?.hostname
  if (source) return t('errors.DamagedFile', { server: source })
  return describeByName(Object(error), texts) ?? errorMessage ?? (origin ? explainError(origin, texts) : undefined) ?? (message || undefined)
}

function describeReason(reason: unknown, texts: Texts): string {
  const isGone = [reason].flat().every((each) => readRefusal(each)?.status === 404)
  return isGone ? texts.t('errors.MarketFileGoneError') : describeError(reason, texts)
}

/** Returns the text for the error's type, name or system code. Errors that prevent a launch have their texts in the launch dialog. */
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

/** Whether the network or a server has caused the error. The request itself may be valid. */
export const isNetworkFailure = (error: unknown) => !!describeNetworkFailure(error, (key) => key)

/**
 * Describes one error of each kind: without a network, for example, the requests to all servers fail in the same way. Errors with
 * the same translation key are of one kind. Explanations without a cause are compared by their whole text.
 */
function describeKinds(errors: unknown[], texts: Texts): string {
  const kinds = errors.map((error) => describeError(error, error instanceof ExplainedFailure && !error.cause ? texts : { ...texts, t: (key) => key }))
  const different = errors.filter((_, index) => kinds.indexOf(kinds[index]!) === index)
  return different
    .slice(0, MANY)
    .map((error) => describeError(error, texts))
    .join('\n')
}
