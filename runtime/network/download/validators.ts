import { readFile } from 'node:fs/promises'
import { InternalError } from '#shared/exceptions/AnyError'
import { getMimeType } from '../../files/getMimeType.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { open } from '../../files/zip.ts'
import { digestFile } from './RunningDigest.ts'

export interface Checksum {
  /** Name of the digest's algorithm, such as "sha1" or "md5". */
  algorithm: string
  /** The expected digest, in hexadecimal digits. */
  hash: string
}

export interface DownloadValidator {
  /**
   * Checks a downloaded file. Rejects if it is missing or wrong.
   * @param url source of the file, for messages
   */
  validate(destination: string, url?: string): Promise<void>
}

export class ValidationError extends InternalError {}

class ChecksumNotMatchError extends ValidationError {
  constructor(
    readonly algorithm: string,
    readonly expect: string,
    /** Digest of the file on the disk; empty if there is no file. */
    readonly actual: string,
    readonly file: string,
    readonly source?: string,
  ) {
    const name = source ? `${file} (${source})` : file
    super('ChecksumNotMatchError', `File ${name} ${algorithm} checksum not match. Expect: ${expect}. Actual: ${actual}.`)
  }
}

export class ChecksumValidator implements DownloadValidator {
  constructor(readonly checksum?: Checksum) {}

  async validate(destination: string, url?: string): Promise<void> {
    if (!this.checksum) return
    const digest = await digestFile(destination, this.checksum.algorithm).catch(handleOnlyNotFound)
    this.compare(digest ?? '', destination, url)
  }

  /** Like `validate`, for a file whose digest is already known. */
  compare(digest: string, destination: string, url?: string) {
    const { algorithm, hash } = this.checksum!
    // Servers and manifests use either case.
    if (digest !== hash.toLowerCase()) throw new ChecksumNotMatchError(algorithm, hash, digest, destination, url)
  }
}

/** Checks JSON files without a published digest. */
export class JsonValidator implements DownloadValidator {
  async validate(destination: string): Promise<void> {
    JSON.parse(await readFile(destination, 'utf8'))
  }
}

/** Checks archives without a published digest. */
export class ZipValidator implements DownloadValidator {
  async validate(destination: string): Promise<void> {
    try {
      const zip = await open(destination, { lazyEntries: true, autoClose: false })
      zip.close()
    } catch (error) {
      throw new ValidationError('InvalidZipError', (error as Error).message)
    }
  }
}

export class PngValidator implements DownloadValidator {
  async validate(destination: string): Promise<void> {
    if ((await getMimeType(destination)) !== 'image/png') throw new ValidationError('InvalidPictureError', `${destination} is no picture`)
  }
}

/** Digests with which files are checked, in order of preference. The launcher's index of files uses SHA-1, too. */
const DIGESTS = ['sha1', 'sha512', 'sha256', 'md5']

/** Returns how to check a file from a market or modpack. Not all of them publish a digest. */
export function getContentCheck(path: string, hashes: Record<string, string>): { validator?: DownloadValidator | Checksum; skipPrevalidate?: boolean } {
  const algorithm = DIGESTS.find((name) => hashes[name])
  if (algorithm) return { validator: { algorithm, hash: hashes[algorithm]! } }
  // The check only detects a network's sign-in page. An existing file may be any archive, so it is replaced.
  return /\.(jar|zip)$/i.test(path) ? { validator: new ZipValidator(), skipPrevalidate: true } : {}
}

export function isValidator(value: unknown): value is DownloadValidator {
  return typeof (value as Partial<DownloadValidator> | undefined)?.validate === 'function'
}

export function resolveValidator(option?: DownloadValidator | Checksum): DownloadValidator | undefined {
  return !option || isValidator(option) ? option : new ChecksumValidator(option)
}
