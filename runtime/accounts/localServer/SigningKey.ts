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
    return createPublicKey(await this.#get()).export({ type: 'spki', format: 'pem' }).toString()
  }

  /** The signature in Base64. */
  async sign(text: string): Promise<string> {
    // The game knows no newer digest.
    const signature = await promisify(sign)('RSA-SHA1', Buffer.from(text), await this.#get())
    return signature.toString('base64')
  }

  #get(): Promise<KeyObject> {
    return (this.#key ??= this.#read().then((stored) => stored ?? this.#create()))
  }

  async #read(): Promise<KeyObject | undefined> {
    try {
      return createPrivateKey((await this.secrets.get(SERVICE, ACCOUNT)) ?? '')
    } catch {
      // There is none yet, or it is damaged: then the next game learns of a new one.
      return undefined
    }
  }

  /** Takes some seconds, on another thread. */
  async #create(): Promise<KeyObject> {
    const { privateKey } = await promisify(generateKeyPair)('rsa', { modulusLength: 4096 })
    await this.secrets.put(SERVICE, ACCOUNT, privateKey.export({ type: 'pkcs8', format: 'pem' }).toString())
    return privateKey
  }
}
