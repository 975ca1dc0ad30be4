import type { EventEmitter } from 'node:events'
import type { ConnectionCandidate } from '#shared/state/PeerState'
import type { Endpoint } from '../nat/stun.ts'

/** The first channel, on which two launchers tell each other what is going on. */
export const CONTROL_CHANNEL = 'control'
/** What every way between two launchers begins with: a channel for what cannot wait, and one for files. They carry all others. */
export const LANES = ['games', 'files']

/** The longest that launchers send, in bytes. */
export const MAX_MESSAGE_SIZE = 64 * 1024

/** One of the many ways within a connection. Messages arrive whole and in order, as texts or bytes. */
export interface PeerChannel {
  getLabel(): string
  isOpen(): boolean
  /** How many bytes wait to be sent. */
  bufferedAmount(): number
  sendMessage(text: string): boolean
  sendMessageBinary(bytes: Uint8Array): boolean
  onOpen(listener: () => void): void
  onClosed(listener: () => void): void
  onMessage(listener: (message: string | Buffer | ArrayBuffer) => void): void
  close(): void
}

/** Sends a text, if the other side is still there: it may leave at any moment, and the channel then refuses. */
export function trySend(channel: PeerChannel, text: string) {
  try {
    if (channel.isOpen()) channel.sendMessage(text)
  } catch {
    // Whoever uses the channel is told that it has closed.
  }
}

export interface PeerLinkEvents {
  /** How the other side can reach this one is known. */
  description: [description: string]
  /**
   * One of the connection's states changed, to a value of the WebRTC standard. While it is "disconnected", the two sides look
   * for each other.
   */
  connectionState: [state: string]
  /** The way has broken, and its channels with it. If there is another, it brings new ones. */
  lost: []
  /** While the two sides look for each other: where this one can be found by now. Whoever can tells the other side. */
  moved: [description: string]
  signalingState: [state: string]
  gatheringState: [state: string]
  /** The way that the connection has found. */
  selected: [pair: { local: ConnectionCandidate; remote: ConnectionCandidate }]
  /** There is a new channel: one that the other side opened, or the first, which belongs to both. Whoever takes it holds it. */
  channel: [channel: PeerChannel]
  /** This side has made a mistake over what the other one did. The connection cannot be trusted any more. */
  mistake: [error: Error]
  /** Of the messages that carry files, the other side has got so many more. */
  filesArrived: [count: number]
  /** The other side does not keep to the rules. */
  breach: [reason: string]
}

/** A connection to another launcher, whatever carries it. */
export interface PeerLink extends EventEmitter<PeerLinkEvents> {
  /** Whether this side began. */
  readonly initiator: boolean
  /** The digest of the certificate that the other side has proved to have, where it is the same in all of its connections. */
  readonly certificate?: string
  /** Looks for ways to this machine, to tell the other side. */
  start(): void
  /** Takes the other side's description, which answers this side's. Another one can take its place until the two have met. */
  acceptAnswer(description: string): void
  /**
   * Whoever opens a channel holds it: one that only its listeners know may end in the middle of its work.
   * @param canWait lets others pass
   */
  openChannel(label: string, canWait?: boolean): PeerChannel
  /** Takes what the other side tells when it has moved. */
  learn(description: string): void
  /** Looks for another way to the other side, which has fallen silent. */
  renew(): void
  close(): void
}

/** Adds a way to this machine that the connection itself cannot know of. */
export function addCandidate(description: string, { address, port }: Endpoint): string {
  const candidate = `a=candidate:9 1 UDP 1686052607 ${address} ${port} typ srflx raddr 0.0.0.0 rport 0\r\n`
  return description.replace(/a=end-of-candidates|$/, (end) => candidate + end)
}
