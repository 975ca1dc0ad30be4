import type { EventEmitter } from 'node:events'
import type { ConnectionCandidate } from '#shared/state/PeerState'
import type { Endpoint } from '../nat/stun.ts'

/** Label of the channel for messages between the two launchers. It is the first one. */
export const CONTROL_CHANNEL = 'control'
/** Labels of the two channels that carry all others: for data that must not wait, and for files. */
export const LANES = ['games', 'files']

/** Maximum size of a message, in bytes. */
export const MAX_MESSAGE_SIZE = 64 * 1024

/** One of the many channels of a connection. Messages arrive whole and in order, as text or bytes. */
export interface PeerChannel {
  getLabel(): string
  isOpen(): boolean
  /** Number of bytes that wait to be sent. */
  bufferedAmount(): number
  sendMessage(text: string): boolean
  sendMessageBinary(bytes: Uint8Array): boolean
  onOpen(listener: () => void): void
  onClosed(listener: () => void): void
  onMessage(listener: (message: string | Buffer | ArrayBuffer) => void): void
  close(): void
}

/** Sends a text if the channel is still open. The other side can close it at any moment, and sending then throws. */
export function trySend(channel: PeerChannel, text: string) {
  try {
    if (channel.isOpen()) channel.sendMessage(text)
  } catch {
    // The user of the channel learns from `onClosed` that it has closed.
  }
}

export interface PeerLinkEvents {
  /** The description by which the other side can reach this one. */
  description: [description: string]
  /** State of the connection, as in the WebRTC standard. While "disconnected", the two sides try to restore the connection. */
  connectionState: [state: string]
  /** The connection has broken, and its channels with it. A restored one brings new channels. */
  lost: []
  /** This machine's new addresses, while a broken connection is being restored. They have to be sent to the other side. */
  moved: [description: string]
  signalingState: [state: string]
  gatheringState: [state: string]
  /** The two addresses between which the connection runs. */
  selected: [pair: { local: ConnectionCandidate; remote: ConnectionCandidate }]
  /** A channel that the other side has opened, or the first one, which both sides share. The listener has to keep a reference to it. */
  channel: [channel: PeerChannel]
  /** An error in this launcher while it handled a message. The connection cannot be trusted any more. */
  mistake: [error: Error]
  /** The other side has confirmed `count` more messages with parts of files. */
  filesArrived: [count: number]
  /** The other side violates the protocol. */
  breach: [reason: string]
}

export interface PeerLink extends EventEmitter<PeerLinkEvents> {
  /** Whether this side made the offer. */
  readonly initiator: boolean
  /** Digest of the other side's certificate. Absent if the other side has a new certificate for each connection. */
  readonly certificate?: string
  /** Finds the addresses of this machine, to tell the other side. */
  start(): void
  /** Takes the other side's answer. Until the two sides are connected, another answer can replace it. */
  acceptAnswer(description: string): void
  /**
   * The caller has to keep a reference to the channel, which could otherwise be garbage-collected while in use.
   * @param canWait whether other data may overtake this channel's
   */
  openChannel(label: string, canWait?: boolean): PeerChannel
  /** Takes the other side's new addresses. */
  learn(description: string): void
  /** Tries to restore the connection. */
  renew(): void
  close(): void
}

/** Adds an address of this machine that only the router knows. */
export function addCandidate(description: string, { address, port }: Endpoint): string {
  const candidate = `a=candidate:9 1 UDP 1686052607 ${address} ${port} typ srflx raddr 0.0.0.0 rport 0\r\n`
  return description.replace(/a=end-of-candidates|$/, (end) => candidate + end)
}
