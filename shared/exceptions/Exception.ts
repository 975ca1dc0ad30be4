import type { LaunchRequest } from '../launch/LaunchRequest.ts'
import type { DirectoryProblem } from '../setup/gameDataFolder.ts'
import type { NetworkExceptionCode } from './NetworkExceptionCode.ts'

/** A failure that a page explains to the user: `type` selects the message, the other fields fill it. */
export class Exception<Payload extends { type: string } = GeneralExceptions> extends Error {
  /** The name of every exception of this kind. Stated, not taken from the class, which a bundler may rename. */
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
  /** The program that the user has put in front of the game. */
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
  /** Without Modrinth's answer, its format cannot be written. */
  | { type: 'modrinthSilent' }

/** Why the game data cannot move. The misspelt name is what pages and older data know. */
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

/** The user, or the end of the program, stopped the operation. */
export class CancelledException extends Exception<CancelledExceptions> {
  static override readonly exceptionName = 'CancelledException'
}

/** A game that cannot start. */
export class LaunchException extends Exception<LaunchExceptions> {
  static override readonly exceptionName = 'LaunchException'
}

/** A failed sign-in, or an account that cannot be used. */
export class UserException extends Exception<UserExceptions> {
  static override readonly exceptionName = 'UserException'
}

/** An instance that is missing, or whose file list cannot be exchanged. */
export class InstanceIOException extends Exception<InstanceIOExceptions> {
  static override readonly exceptionName = 'InstanceIOException'
}

/** A world that cannot be imported. */
export class ImportSaveException extends Exception<ImportSaveExceptions> {
  static override readonly exceptionName = 'ImportSaveException'
}

/** A modpack that cannot be read or written. */
export class ModpackException extends Exception<ModpackExceptions> {
  static override readonly exceptionName = 'ModpackException'
}

/** A move of the data folder that cannot start. */
export class MigrationException extends Exception<MigrationExceptions> {
  static override readonly exceptionName = 'MigrationException'
}

/** A mod, pack or world file that cannot be opened. */
export class ParseException extends Exception<ParseExceptions> {
  static override readonly exceptionName = 'ParseException'
}

type ExceptionClass<Payload extends { type: string }> = {
  readonly exceptionName: string
  new (exception: Payload): Exception<Payload>
}

/** Whether the user has stopped the operation. Nobody has to tell them of it. */
export const isCancelled = (error: unknown) => isExceptionOf(CancelledException, error)

/** What is left of an exception after it crossed a process or thread border. */
interface SerializedException<Payload extends { type: string }> {
  name: string
  message: string
  stack?: string
  exception: Payload
}

/** Recognises an exception by its name, because it is no longer an instance of its class on the other side of a border. */
export function isExceptionOf<Payload extends { type: string }>(kind: ExceptionClass<Payload>, value: unknown): value is SerializedException<Payload> {
  if (typeof value !== 'object' || value === null) return false
  const { name, exception } = value as Partial<SerializedException<Payload>>
  return name === kind.exceptionName && typeof exception === 'object' && exception !== null
}
