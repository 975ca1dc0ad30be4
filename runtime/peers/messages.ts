import { Ajv, type ValidateFunction } from 'ajv'
import type { ExposedPort, PeerUserInfo } from '#shared/state/PeerState'

/** Messages between two launchers on the control channel. */
export type PeerMessage =
  /** The first message, which introduces the sender. Sent again when the player has changed. */
  | { type: 'hello'; remoteId: string; player: PeerUserInfo }
  | { type: 'ping' | 'pong'; time: number }
  /** A world on the sender's machine is open to the local network. */
  | { type: 'game'; port: number; text: string }
  /** All ports that the sender forwards to the friend. */
  | { type: 'ports'; ports: ExposedPort[] }
  /** The sender shares another instance, or none any more. */
  | { type: 'sharing'; isSharing: boolean }

/** What a launcher asks a friend's for when it opens a channel. Sent as JSON in the channel's label. */
export type StreamRequest =
  /** A TCP connection to a program on the other machine. */
  | { type: 'port'; port: number }
  /** The manifest of the instance that the friend shares, as JSON. */
  | { type: 'manifest' }
  /** The bytes `first` to `last` of a file in the instance that the friend shares, both included. */
  | { type: 'file'; path: string; first: number; last: number }

/** Maximum number of worlds that a friend may have open, and also of ports that a friend may forward. */
export const MAX_PORTS = 32
/** Maximum length of a message between launchers, in characters. */
const MAX_MESSAGE_LENGTH = 64 * 1024

const port = { type: 'integer', minimum: 1, maximum: 65535 }
const shortText = { type: 'string', maxLength: 256 }
const texture = {
  type: 'object',
  required: ['url'],
  properties: { url: { type: 'string', maxLength: 2048 }, metadata: { type: 'object', properties: { model: shortText }, additionalProperties: false } },
  additionalProperties: false,
}
const player = {
  type: 'object',
  required: ['id', 'name', 'avatar', 'textures'],
  properties: {
    id: shortText,
    name: shortText,
    avatar: texture.properties.url,
    textures: { type: 'object', required: ['SKIN'], properties: { SKIN: texture, CAPE: texture, ELYTRA: texture }, additionalProperties: false },
  },
  additionalProperties: false,
}

const messages = compile<PeerMessage>({
  hello: { remoteId: { type: 'string', pattern: '^[0-9a-f]{40}$' }, player },
  ping: { time: { type: 'number' } },
  pong: { time: { type: 'number' } },
  game: { port, text: shortText },
  ports: {
    ports: { type: 'array', maxItems: MAX_PORTS, items: { type: 'array', minItems: 2, maxItems: 2, items: [port, { type: 'integer', minimum: 0 }] } },
  },
  sharing: { isSharing: { type: 'boolean' } },
})

const requests = compile<StreamRequest>({
  port: { port },
  manifest: {},
  file: { path: { type: 'string', maxLength: 4096 }, first: { type: 'integer', minimum: 0 }, last: { type: 'integer', minimum: 0 } },
})

/** Parses another launcher's message. Undefined if it is invalid. */
export const readPeerMessage = (text: string) => read(text, messages)
export const readStreamRequest = (label: string) => read(label, requests)

/**
 * Creates a validator for messages of other launchers.
 * @param kinds JSON schemas of the properties, by message type
 */
function compile<Message extends { type: string }>(kinds: Record<Message['type'], Record<string, object>>) {
  const ajv = new Ajv({ strictTuples: false })
  const validators = Object.entries<Record<string, object>>(kinds).map(
    ([type, properties]) => [type, ajv.compile<Message>({ type: 'object', required: Object.keys(properties), properties })] as const,
  )
  return new Map<unknown, ValidateFunction<Message>>(validators)
}

function read<Message>(text: string, validators: Map<unknown, ValidateFunction<Message>>): Message | undefined {
  if (text.length > MAX_MESSAGE_LENGTH) return undefined
  try {
    const message = JSON.parse(text)
    return validators.get(message?.type)?.(message) ? message : undefined
  } catch {
    return undefined
  }
}
