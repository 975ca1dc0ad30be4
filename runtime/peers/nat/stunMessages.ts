import { createHash, createHmac } from 'node:crypto'

/** A message to or from a server that tells this machine's address on the internet (STUN), or a relay (TURN). */
export interface StunMessage {
  /** One of `Method`, plus one of `Kind`. */
  type: number
  transaction: Buffer
  attributes: Map<number, Buffer>
}

export type Attributes = [type: number, value: Buffer][]

export const MAGIC_COOKIE = 0x2112a442

export const Method = { binding: 0x001, allocate: 0x003, refresh: 0x004, send: 0x006, data: 0x007, permit: 0x008, bindChannel: 0x009 } as const
/** Added to the `Method` in a message's type. Requests have none of these. */
export const Kind = { indication: 0x010, success: 0x100, error: 0x110 } as const

export const Attribute = {
  mappedAddress: 0x0001,
  changeRequest: 0x0003,
  username: 0x0006,
  integrity: 0x0008,
  errorCode: 0x0009,
  channelNumber: 0x000c,
  lifetime: 0x000d,
  peerAddress: 0x0012,
  data: 0x0013,
  realm: 0x0014,
  nonce: 0x0015,
  relayedAddress: 0x0016,
  transport: 0x0019,
  maskedAddress: 0x0020,
  otherAddress: 0x802c,
} as const

const HEAD_LENGTH = 20
const INTEGRITY_LENGTH = 24

const pad = (length: number) => Math.ceil(length / 4) * 4

/** Parses a STUN message. Returns undefined if the bytes are none. */
export function readMessage(bytes: Buffer): StunMessage | undefined {
  if (bytes.length < HEAD_LENGTH || bytes.readUInt32BE(4) !== MAGIC_COOKIE) return undefined
  const attributes = new Map<number, Buffer>()
  for (let start = HEAD_LENGTH; start + 4 <= bytes.length;) {
    const length = bytes.readUInt16BE(start + 2)
    attributes.set(bytes.readUInt16BE(start), bytes.subarray(start + 4, start + 4 + length))
    start += 4 + pad(length)
  }
  return { type: bytes.readUInt16BE(0), transaction: bytes.subarray(8, HEAD_LENGTH), attributes }
}

/**
 * Encodes a STUN message.
 * @param key signs the message
 */
export function writeMessage(type: number, transaction: Buffer, attributes: Attributes, key?: Buffer): Buffer {
  const all: Attributes = key ? [...attributes, [Attribute.integrity, Buffer.alloc(INTEGRITY_LENGTH - 4)]] : attributes
  const bytes = Buffer.alloc(all.reduce((sum, [, value]) => sum + 4 + pad(value.length), HEAD_LENGTH))
  bytes.writeUInt16BE(type, 0)
  bytes.writeUInt16BE(bytes.length - HEAD_LENGTH, 2)
  bytes.writeUInt32BE(MAGIC_COOKIE, 4)
  transaction.copy(bytes, 8)
  let start = HEAD_LENGTH
  for (const [attribute, value] of all) {
    bytes.writeUInt16BE(attribute, start)
    bytes.writeUInt16BE(value.length, start + 2)
    value.copy(bytes, start + 4)
    start += 4 + pad(value.length)
  }
  if (key) sign(bytes.subarray(0, -INTEGRITY_LENGTH), key).copy(bytes, bytes.length - INTEGRITY_LENGTH + 4)
  return bytes
}

export function isSigned(bytes: Buffer, key: Buffer): boolean {
  const integrity = readMessage(bytes)?.attributes.get(Attribute.integrity)
  if (!integrity) return false
  const signed = Buffer.from(bytes.subarray(0, integrity.byteOffset - bytes.byteOffset - 4))
  // The length in the message's head must not include what follows the signature.
  signed.writeUInt16BE(signed.length + INTEGRITY_LENGTH - HEAD_LENGTH, 2)
  return sign(signed, key).equals(integrity)
}

const sign = (bytes: Buffer, key: Buffer) => createHmac('sha1', key).update(bytes).digest()

/** Creates the key for signing messages between a player and a relay. */
export const createKey = (username: string, realm: string, password: string) => createHash('md5').update(`${username}:${realm}:${password}`).digest()

export function writeNumber(number: number): Buffer {
  const value = Buffer.alloc(4)
  value.writeUInt32BE(number)
  return value
}

export const writeErrorCode = (code: number) => Buffer.from([0, 0, Math.floor(code / 100), code % 100])

/** Returns the error code of a STUN message; 0 if it is no error. */
export function readErrorCode({ attributes }: StunMessage): number {
  const [, , hundreds = 0, rest = 0] = attributes.get(Attribute.errorCode) ?? []
  return hundreds * 100 + rest
}
