import { createPrivateKey, createPublicKey, generateKeyPair, sign, type KeyObject } from 'node:crypto'
import { promisify } from 'node:util'
import { LAUNCHER_NAME } from '../../core/launcherName.ts'
import type { SecretStorage } from '../../core/secrets/SecretStorage.ts'

const SERVICE = `${LAUNCHER_NAME}/local-server`
const ACCOUNT = 'signing-key'

/** Signs the players' textures, because the game ignores unsigned ones. Each installation has its own key. */
export class SigningKey {
  #key?: Promise<KeyObject>

  constructor(private readonly secrets: SecretStorage) {}

  /** Key for checking the signatures, in PEM format. */
  async getPublicKey(): Promise<string> {
    return createPublicKey(await this.#get())
      .export({ type: 'spki', format: 'pem' })
      .toString()
  }

  /** Returns the signature of a player's textures, in Base64. */
  async sign(text: string): Promise<string> {
    // The game supports no newer digest than SHA-1 in signatures.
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
      // The keyring may be locked. The key in it stays, and the launcher uses another one until it quits.
      return generateKey()
    }
  }

  async #create(): Promise<KeyObject> {
    const key = await generateKey()
    await this.secrets.put(SERVICE, ACCOUNT, key.export({ type: 'pkcs8', format: 'pem' }).toString())
    return key
  }
}

/** Returns undefined for a damaged signing key, which is then replaced. */
function parseKey(text: string): KeyObject | undefined {
  try {
    return createPrivateKey(text)
  } catch {
    return undefined
  }
}

/** Creates a key for signing textures. Takes some seconds, but in another thread. */
const generateKey = async (): Promise<KeyObject> => (await promisify(generateKeyPair)('rsa', { modulusLength: 4096 })).privateKey
