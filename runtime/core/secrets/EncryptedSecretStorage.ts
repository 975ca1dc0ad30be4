import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { readFile, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import { toFileName } from '#shared/util/fileNames'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { OWNER_ONLY, replaceFile } from '../../files/replaceFile.ts'
import type { SecretStorage } from './SecretStorage.ts'

const CIPHER = 'aes-256-gcm'
const IV_LENGTH = 12
const TAG_LENGTH = 16

/** @param onLate called if the keyring answers after the timeout */
type GetKey = (onLate?: () => void) => Promise<Buffer>

/** Stores each secret in its own file, encrypted with a key from the user's keyring. */
export class EncryptedSecretStorage implements SecretStorage {
  /** Secrets that are not stored yet, by file. */
  readonly #waiting = new Map<string, string>()
  #storing = Promise.resolve()

  /** @param getKey resolves with the key of 32 bytes, and rejects while the keyring is missing or locked */
  constructor(
    private readonly folder: string,
    private readonly getKey: GetKey,
  ) {}

  async get(service: string, account: string): Promise<string | undefined> {
    const content = await readFile(this.getFile(service, account)).catch(handleOnlyNotFound)
    if (!content) return undefined
    const key = await this.getKey()
    try {
      return decrypt(content, key)
    } catch {
      // The file is damaged, or the keyring has lost its key. The user has to enter the secret again.
      return undefined
    }
  }

  /** Stores a secret. Without a keyring it is kept in memory, and never written as plain text. */
  async put(service: string, account: string, value: string): Promise<void> {
    const file = this.getFile(service, account)
    if (value) {
      this.#waiting.set(file, value)
      return this.storeWaiting()
    }
    this.#waiting.delete(file)
    await this.#storing
    await unlink(file).catch(() => {})
  }

  /** Stores the secrets that had no key before. The user may have unlocked the keyring meanwhile. */
  async storeWaiting(): Promise<void> {
    if (!this.#waiting.size) return
    try {
      const key = await this.getKey(() => this.storeWaiting())
      await (this.#storing = this.#storing.then(() => this.#store(key)))
    } catch {
      // Without the keyring's key, the secret is stored later. Callers keep it in memory, so nothing is lost while the launcher runs.
    }
  }

  async #store(key: Buffer) {
    for (const [file, value] of this.#waiting) {
      const isStored = await replaceFile(file, encrypt(value, key), { mode: OWNER_ONLY }).then(
        () => true,
        () => false,
      )
      if (isStored && this.#waiting.get(file) === value) this.#waiting.delete(file)
    }
  }

  private getFile(service: string, account: string) {
    return join(this.folder, toFileName(`${service}@${account}`))
  }
}

function encrypt(text: string, key: Buffer): Buffer {
  const iv = randomBytes(IV_LENGTH)
  const cipher = createCipheriv(CIPHER, key, iv)
  const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  return Buffer.concat([iv, cipher.getAuthTag(), content])
}

function decrypt(content: Buffer, key: Buffer): string {
  const decipher = createDecipheriv(CIPHER, key, content.subarray(0, IV_LENGTH), { authTagLength: TAG_LENGTH })
  decipher.setAuthTag(content.subarray(IV_LENGTH, IV_LENGTH + TAG_LENGTH))
  return decipher.update(content.subarray(IV_LENGTH + TAG_LENGTH), undefined, 'utf8') + decipher.final('utf8')
}
