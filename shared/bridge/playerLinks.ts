import type { ConnectionCandidate, IceServer } from '../state/PeerState.ts'

// JSON messages between the process that connects players and the browser window that holds the WebRTC connections. Binary data
// is sent separately, after the number of its channel in `CHANNEL_NUMBER_LENGTH` bytes.

/** Commands to the browser for its connections ("links") and their channels. */
export type LinkOrder =
  | { type: 'create'; link: number; iceServers: IceServer[] }
  /** Create the local description and gather ICE candidates. Without an `offer` of the other player, the user's launcher makes the offer. */
  | { type: 'describe'; link: number; offer?: string }
  | { type: 'accept'; link: number; answer: string }
  | { type: 'end'; link: number }
  | { type: 'open'; link: number; channel: number; label: string }
  | { type: 'text'; channel: number; text: string }
  | { type: 'close'; channel: number }

/** Events of a connection, sent by the browser. */
export type LinkReport =
  | { type: 'state'; link: number; name: 'connectionState' | 'signalingState' | 'gatheringState'; value: string }
  /** The local description, with all ICE candidates. */
  | { type: 'description'; link: number; description: string }
  | { type: 'selected'; link: number; local: ConnectionCandidate; remote: ConnectionCandidate }
  /** The other player opened a channel. Its number is negative, unlike those of channels that this launcher opened. */
  | { type: 'channel'; link: number; channel: number; label: string }

/** Events of a channel, sent by the browser. */
export type ChannelReport =
  | { type: 'opened'; channel: number }
  /** `waiting` is the number of bytes that the channel still has to send. */
  | { type: 'text'; channel: number; text: string; waiting: number }
  | { type: 'closed'; channel: number }

/** Length of the channel's number at the start of a binary message, in bytes. */
export const CHANNEL_NUMBER_LENGTH = 4
