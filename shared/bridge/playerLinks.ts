import type { ConnectionCandidate, IceServer } from '../state/PeerState.ts'

// What the process that connects players and the browser of their window tell each other, as JSON. Bytes cross beside it:
// each message of them begins with the number of its channel, in four bytes.

/** What the browser is to do with its connections ("links") and their channels. */
export type LinkOrder =
  | { type: 'create'; link: number; iceServers: IceServer[] }
  /** To look for the ways to this side. Without an offer of the other side, this one begins. */
  | { type: 'describe'; link: number; offer?: string }
  | { type: 'accept'; link: number; answer: string }
  | { type: 'end'; link: number }
  | { type: 'open'; link: number; channel: number; label: string }
  | { type: 'text'; channel: number; text: string }
  | { type: 'close'; channel: number }

/** What comes of it for a connection. */
export type LinkReport =
  | { type: 'state'; link: number; name: 'connectionState' | 'signalingState' | 'gatheringState'; value: string }
  /** All ways to this side are known. */
  | { type: 'description'; link: number; description: string }
  | { type: 'selected'; link: number; local: ConnectionCandidate; remote: ConnectionCandidate }
  /** The other player has opened a channel. Its number is negative. */
  | { type: 'channel'; link: number; channel: number; label: string }

/** What comes of it for a channel. */
export type ChannelReport =
  | { type: 'opened'; channel: number }
  /** With it comes how many bytes of the channel still wait to leave. */
  | { type: 'text'; channel: number; text: string; waiting: number }
  | { type: 'closed'; channel: number }

/** The length of the number in front of bytes. */
export const CHANNEL_NUMBER_LENGTH = 4
