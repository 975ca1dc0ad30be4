import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { toFileName } from '#shared/util/fileNames'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { OWNER_ONLY, replaceFile } from '../../files/replaceFile.ts'
import type { SecretStorage } from './SecretStorage.ts'

const CIPHER = 'aes-256-gcm'
const IV_LENGTH = 12
const TAG_LENGTH = 16

/** Keeps each secret in a file of its own, encrypted with a key that only the user's keyring holds. */
export class EncryptedSecretStorage implements SecretStorage {
  /** @param getKey answers with the key of 32 bytes, and fails while there is no keyring that gives it */
  constructor(
    private readonly folder: string,
    private readonly getKey: () => Promise<Buffer>,
  ) {}

  async get(service: string, account: string): Promise<string | undefined> {
    const content = await readFile(this.getFile(service, account)).catch(handleOnlyNotFound)
    if (!content) return undefined
    const key = await this.getKey()
    try {
      return decrypt(content, key)
    } catch {
      // It is damaged, or was encrypted with a key that the keyring no longer has: the user has to enter it again.
      return undefined
    }
  }

  /** Stores nothing rather than readable text: without a keyring the secret lasts as long as the program runs. */
  async put(service: string, account: string, value: string): Promise<void> {
    const file = this.getFile(service, account)
    try {
      if (!value) return await rm(file, { force: true })
      await replaceFile(file, encrypt(value, await this.getKey()), { mode: OWNER_ONLY })
    } catch {
      // Callers keep the secret in memory, so that nothing is lost while the program runs.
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
