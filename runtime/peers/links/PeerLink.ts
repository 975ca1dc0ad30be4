import type { EventEmitter } from 'node:events'
import type { ConnectionCandidate } from '#shared/state/PeerState'
import type { Endpoint } from '../nat/stun.ts'

/** Label of the channel for messages between the two launchers. It is the first that is opened. */
export const CONTROL_CHANNEL = 'control'
/** Labels of the two channels that carry all others: one for data that must not wait, such as that of games, and one for files. */
export const LANES = ['games', 'files']

/** Maximum size of a message to a friend's launcher, in bytes. */
export const MAX_MESSAGE_SIZE = 64 * 1024

/** One of the many channels of a connection to a friend. Messages arrive whole and in order, as text or bytes. */
export interface PeerChannel {
  getLabel(): string
  isOpen(): boolean
  /** Number of bytes that wait to be sent on this channel. */
  bufferedAmount(): number
  sendMessage(text: string): boolean
  sendMessageBinary(bytes: Uint8Array): boolean
  onOpen(listener: () => void): void
  onClosed(listener: () => void): void
  onMessage(listener: (message: string | Buffer | ArrayBuffer) => void): void
  close(): void
}

/** Sends a text if the channel is still open. The friend's launcher can close it at any moment, and sending then throws. */
export function trySend(channel: PeerChannel, text: string) {
  try {
    if (channel.isOpen()) channel.sendMessage(text)
  } catch {
    // Ignore the error: the channel has closed, which `onClosed` reports to its user.
  }
}

export interface PeerLinkEvents {
  /** The session description by which the other player's launcher can reach this one. */
  description: [description: string]
  /** State of the connection, as in the WebRTC standard. While "disconnected", the two launchers try to restore it. */
  connectionState: [state: string]
  /** The connection has broken, and its channels with it. A restored one brings new channels. */
  lost: []
  /** This machine's new network addresses, for the friend's launcher, while a broken connection is being restored. */
  moved: [description: string]
  signalingState: [state: string]
  gatheringState: [state: string]
  /** The network addresses of the two machines between which the connection runs. */
  selected: [pair: { local: ConnectionCandidate; remote: ConnectionCandidate }]
  /** A channel that the friend's launcher has opened, or the first one, which both share. The listener has to keep a reference to it. */
  channel: [channel: PeerChannel]
  /** An error in this launcher while it handled a message. The connection cannot be trusted any more. */
  mistake: [error: Error]
  /** The friend's launcher has confirmed `count` more messages with parts of files. */
  filesArrived: [count: number]
  /** The friend's launcher violates the protocol. */
  breach: [reason: string]
}

export interface PeerLink extends EventEmitter<PeerLinkEvents> {
  /** Whether this launcher made the offer to connect, and the friend's answered it. */
  readonly initiator: boolean
  /** Digest of the certificate of the friend's launcher; absent if this launcher's browser carries the connection. */
  readonly certificate?: string
  /** Starts to connect. Finds the network addresses of this machine, for the `description` event. */
  start(): void
  /** Takes the other player's answer to this launcher's offer. Until the two are connected, another answer can replace it. */
  acceptAnswer(description: string): void
  /**
   * Opens a channel to the friend's launcher. The caller has to keep a reference to it: it could otherwise be garbage-collected
   * while in use.
   * @param canWait whether data of other channels may overtake this one's
   */
  openChannel(label: string, canWait?: boolean): PeerChannel
  /** Takes a session description with the new network addresses of the friend's machine. */
  learn(description: string): void
  /** Tries to restore a broken connection. */
  renew(): void
  close(): void
}

/** Adds an address of this machine that only the router knows to a session description. */
export function addCandidate(description: string, { address, port }: Endpoint): string {
  const candidate = `a=candidate:9 1 UDP 1686052607 ${address} ${port} typ srflx raddr 0.0.0.0 rport 0\r\n`
  return description.replace(/a=end-of-candidates|$/, (end) => candidate + end)
}
