import { isSignInOver } from '#shared/accounts/isSignInOver'
import { isCancelled, isExceptionOf, NetworkException } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import type { WorkName } from '#shared/tasks/WorkName'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { ExplainedFailure } from './ExplainedFailure.ts'
import { describeRefusal, readRefusal, type Translate } from './refusals.ts'

const MESSAGES: Partial<Record<NetworkExceptionCode, string>> = {
  [NetworkExceptionCode.CONNECTION_TIMED_OUT]: 'errors.ConnectTimeoutError',
  [NetworkExceptionCode.DNS_NOTFOUND]: 'errors.DNSNotFoundError',
  [NetworkExceptionCode.CONNECTION_CLOSED]: 'errors.SocketError',
  [NetworkExceptionCode.CONNECTION_RESET]: 'errors.SocketError',
  [NetworkExceptionCode.SOCKET_NOT_CONNECTED]: 'errors.SocketError',
}

/** Errors of the launcher itself that say all by their names. */
const NAMED: Record<string, string | undefined> = {
  InstanceInUseError: 'errors.GameRuns',
  LinksUnsupportedError: 'errors.LinksUnsupportedError',
  MarketFileGoneError: 'errors.MarketFileGoneError',
  MissingDialogsError: 'missingDialogs.advice',
  OtherAccountError: 'errors.OtherAccountError',
  OtherDiskError: 'errors.OtherDiskError',
  PeerGoneError: 'errors.PeerGoneError',
  PortTakenError: 'errors.PortTakenError',
  SaveInUseError: 'errors.GameRuns',
  ServerWorldPlayedError: 'errors.ServerWorldPlayedError',
  SkinNotFoundError: 'errors.SkinNotFoundError',
  UnreadableSaveError: 'unreadableDrop',
}

/** What systems say of a disk on which there is no more room, or none for this user. */
const FULL_DISK = ['ENOSPC', 'EDQUOT']

/** All that browsers tell of a request without an answer, and the main process of many, also when an answer breaks off. */
const SILENCE = /^(Failed to fetch|fetch failed|terminated|signal timed out|The operation was aborted due to timeout)$/

/** So many reasons are enough to understand. */
const MANY = 3

/** What errors of the main process may tell beside their message. */
interface KnownFields {
  errors?: unknown
  files?: string[]
  reason?: unknown
  protectedFile?: string
  /** The disk takes it for another one. */
  mistakenFile?: string
  /** The disk cannot have a file of this name. */
  refusedFile?: string
  /** What was going on with a download, and from where. */
  phase?: string
  url?: string
  /** What a server has to say to the player. */
  errorMessage?: string
  /** What still works on the files. */
  task?: WorkName
}

/** Says what went wrong, in the user's language where there is a message for it. Nothing went wrong with what they have cancelled. */
export function describeError(error: unknown, translate: Translate): string {
  if (!error || isCancelled(error)) return ''
  const { errors = error, files, reason, protectedFile, mistakenFile, refusedFile, phase, url = '', errorMessage, task } = Object(error) as KnownFields
  // Several things failed at once, such as every place from which a file can be had.
  if (Array.isArray(errors)) return describeKinds(errors, translate)
  if (files && reason) return [...files.slice(0, MANY), ...(files.length > MANY ? ['…'] : []), describeError(reason, translate)].join('\n')
  if (error instanceof ExplainedFailure) return [translate(error.key, error.values), describeError(error.cause, translate)].filter(Boolean).join('\n')
  const known = NAMED[(error as Error).name]
  if (known) return translate(known)
  if (task) return translate('filesInUse', { task: translate(task.path, task.param) })
  if (isSignInOver(error)) return translate('login.userRelogin')
  if (protectedFile) return translate('errors.FileProtected', { file: protectedFile })
  if (mistakenFile) return translate('errors.NameTaken', { file: mistakenFile })
  if (refusedFile) return translate('errors.NameRefused', { file: refusedFile })
  const { code = '' } = error as { code?: string }
  if (FULL_DISK.includes(code)) return translate('errors.DiskIsFull')
  if (code === 'EBUSY') return translate('errors.FileInUse')
  if (code === 'EROFS') return translate('setup.error.readOnly')
  if (code === 'EEXIST') return translate('errors.FileExists')
  const trouble = describeNetworkFailure(error, translate)
  if (trouble) return trouble
  const source = phase === 'validate' && tryParseUrl(url)?.hostname
  if (source) return translate('errors.DamagedFile', { server: source })
  if (typeof error === 'object' && 'message' in error && error.message) {
    return SILENCE.test(`${error.message}`) ? translate('errors.NoNetwork') : errorMessage || `${error.message}`
  }
  return typeof error === 'string' ? error : translate('errors.Unexplained')
}

function describeNetworkFailure(error: unknown, translate: Translate): string | undefined {
  const refusal = readRefusal(error)
  if (refusal) return describeRefusal(refusal, translate)
  const server = tryParseUrl((Object(error) as { unreachable?: string }).unreachable ?? '')?.hostname
  if (server) return translate('errors.ServerUnreachable', { server })
  return isExceptionOf(NetworkException, error) ? translate(MESSAGES[error.exception.code] ?? 'errors.NoNetwork') : undefined
}

/** Whether a server did not answer as it should. What was asked for may be fine. */
export const isNetworkFailure = (error: unknown) => !!describeNetworkFailure(error, (key) => key)

/** One failure of each kind is enough to understand: a network without a connection fails for every server. */
function describeKinds(errors: unknown[], translate: Translate): string {
  const kinds = errors.map((error) => describeError(error, (key) => key))
  const different = errors.filter((_, index) => kinds.indexOf(kinds[index]!) === index)
  return different.slice(0, MANY).map((error) => describeError(error, translate)).join('\n')
}
