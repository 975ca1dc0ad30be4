import { createPrivateKey, createPublicKey, generateKeyPair, sign, type KeyObject } from 'node:crypto'
import { promisify } from 'node:util'
import { LAUNCHER_NAME } from '../../core/launcherName.ts'
import type { SecretStorage } from '../../core/secrets/SecretStorage.ts'

const SERVICE = `${LAUNCHER_NAME}/local-server`
const ACCOUNT = 'signing-key'

/** Signs what the launcher says of skins: the game looks at no others. Each installation has a key of its own. */
export class SigningKey {
  #key?: Promise<KeyObject>

  constructor(private readonly secrets: SecretStorage) {}

  /** What signatures are checked with, as PEM text. */
  async getPublicKey(): Promise<string> {
    return createPublicKey(await this.#get())
      .export({ type: 'spki', format: 'pem' })
      .toString()
  }

  /** The signature in Base64. */
  async sign(text: string): Promise<string> {
    // The game knows no newer digest.
    const signature = await promisify(sign)('RSA-SHA1', Buffer.from(text), await this.#get())
    return signature.toString('base64')
  }

  #get(): Promise<KeyObject> {
    return (this.#key ??= this.#find())
  }

  async #find(): Promise<KeyObject> {
    try {
      const stored = await this.secrets.get(SERVICE, ACCOUNT)
      return (stored && parseKey(stored)) || (await this.#create())
    } catch {
      // There may be one behind a locked keyring. It stays, and the games of this run get another.
      return generateKey()
    }
  }

  async #create(): Promise<KeyObject> {
    const key = await generateKey()
    await this.secrets.put(SERVICE, ACCOUNT, key.export({ type: 'pkcs8', format: 'pem' }).toString())
    return key
  }
}

/** Gives nothing for a damaged one: then the next game learns of a new one. */
function parseKey(text: string): KeyObject | undefined {
  try {
    return createPrivateKey(text)
  } catch {
    return undefined
  }
}

/** Takes some seconds, on another thread. */
const generateKey = async (): Promise<KeyObject> => (await promisify(generateKeyPair)('rsa', { modulusLength: 4096 })).privateKey
