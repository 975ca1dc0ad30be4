import type { LaunchRequest } from '../launch/LaunchRequest.ts'
import type { DirectoryProblem } from '../setup/gameDataFolder.ts'
import type { NetworkExceptionCode } from './NetworkExceptionCode.ts'

/** A failure that pages explain to the user: `type` selects the text, and the other fields fill it. */
export class Exception<Payload extends { type: string } = GeneralExceptions> extends Error {
  /** Name by which exceptions of this class are recognised. Written out, as a bundler may rename the class. */
  static readonly exceptionName: string = 'Exception'

  constructor(
    readonly exception: Payload,
    message?: string,
    options?: { cause?: unknown },
  ) {
    super(message, options)
    this.name = new.target.exceptionName
  }
}

type GeneralExceptions = { type: 'workerDisposedError' } | { type: 'sqlite3Exception' }

export type NetworkExceptions =
  | { type: 'networkException'; code: NetworkExceptionCode }
  | { type: 'httpException'; code: NetworkExceptionCode; method: string; url: string; statusCode: number; body: string }

type CancelledExceptions = { type: 'cancelled' }

export type LaunchExceptions =
  | { type: 'launchNoVersionInstalled'; options?: Pick<LaunchRequest, 'version'> }
  | { type: 'launchNoProperJava' | 'launchInvalidJavaPath' | 'launchJavaNoPermission'; javaPath: string }
  | { type: 'launchSpawnProcessFailed' }
  | { type: 'launchPreExecuteCommandFailed'; command: string; error: string }
  /** The program that the user set in front of the game's command line did not start. */
  | { type: 'launchPrependCommandFailed'; program: string; error: string }
  | { type: 'launchBadVersion'; version: string }

export type UserExceptions =
  | { type: 'loginServiceNotSupported'; authority: string }
  | {
      type:
        | 'loginInternetNotConnected'
        | 'loginInvalidCredentials'
        | 'loginGeneral'
        | 'loginTimeout'
        | 'loginReset'
        | 'userAccessTokenExpired'
        | 'userAcquireMicrosoftTokenFailed'
        | 'userLoginMinecraftByXboxFailed'
        | 'userCheckGameOwnershipFailed'
    }
  | { type: 'fetchMinecraftProfileFailed'; errorType: string; error: string; errorMessage: string; developerMessage: string }
  | { type: 'userExchangeXboxTokenFailed'; reason?: 'BAD_XSTS' | 'NO_ACCOUNT' | 'BAD_AGE' }

type InstanceIOExceptions =
  | { type: 'instanceNotFound' | 'instanceHasNoFileApi'; instancePath: string }
  | { type: 'instanceInvalidFileApi'; instancePath: string; url: string }
  | { type: 'instanceNotFoundInApi'; url: string; statusCode?: number }
  | { type: 'instanceSetManifestFailed'; httpBody: unknown; statusCode: number }

type ImportSaveExceptions = { type: 'instanceImportIllegalSave'; path: string }

type ModpackExceptions =
  | { type: 'invalidModpack' | 'requireModpackAFile'; path: string }
  /** Modrinth did not answer, and its modpack format cannot be written without that. */
  | { type: 'modrinthSilent' }

/** The misspelt "Destiantion" is used by pages and older data. */
export type MigrationExceptions = { type: 'migrationInvalidDestiantion'; code: DirectoryProblem | 'gameRuns' | 'workRuns'; destination: string }

export type ParseExceptions = {
  type: 'parseResourceException'
  code:
    | 'InvalidZipFileError'
    | 'InvalidZipFile'
    | 'MultiDiskZipFileError'
    | 'InvalidCentralDirectoryFileHeaderError'
    | 'CompressedUncompressedSizeMismatchError'
    | 'FileNotFoundError'
    | 'PermissionError'
}

export class NetworkException extends Exception<NetworkExceptions> {
  static override readonly exceptionName = 'NetworkException'
}

/** An operation was stopped by the user or by the end of the program. */
export class CancelledException extends Exception<CancelledExceptions> {
  static override readonly exceptionName = 'CancelledException'
}

export class LaunchException extends Exception<LaunchExceptions> {
  static override readonly exceptionName = 'LaunchException'
}

/** A sign-in failed, or an account cannot be used. */
export class UserException extends Exception<UserExceptions> {
  static override readonly exceptionName = 'UserException'
}

/** An instance is missing, or its list of files cannot be exchanged with a server. */
export class InstanceIOException extends Exception<InstanceIOExceptions> {
  static override readonly exceptionName = 'InstanceIOException'
}

export class ImportSaveException extends Exception<ImportSaveExceptions> {
  static override readonly exceptionName = 'ImportSaveException'
}

export class ModpackException extends Exception<ModpackExceptions> {
  static override readonly exceptionName = 'ModpackException'
}

export class MigrationException extends Exception<MigrationExceptions> {
  static override readonly exceptionName = 'MigrationException'
}

/** The file of a mod, pack or world could not be opened. */
export class ParseException extends Exception<ParseExceptions> {
  static override readonly exceptionName = 'ParseException'
}

export type ExceptionClass<Payload extends { type: string }> = {
  readonly exceptionName: string
  new (exception: Payload): Exception<Payload>
}

/** Whether the user cancelled the operation. Such an error needs no message. */
export const isCancelled = (error: unknown) => isExceptionOf(CancelledException, error)

/** An exception after it was sent from another process or thread. */
interface SerializedException<Payload extends { type: string }> {
  name: string
  message: string
  stack?: string
  exception: Payload
}

/** Recognises an exception by its name, as it loses its class when it is sent from another process or thread. */
export function isExceptionOf<Payload extends { type: string }>(kind: ExceptionClass<Payload>, value: unknown): value is SerializedException<Payload> {
  if (typeof value !== 'object' || value === null) return false
  const { name, exception } = value as Partial<SerializedException<Payload>>
  return name === kind.exceptionName && typeof exception === 'object' && exception !== null
}
