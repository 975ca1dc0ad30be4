import type { InstallKind } from '#shared/instances/InstanceFile'

/** What the player has of a mod, a pack or any other file. */
export type Mine =
  /** The file that its giver gave. */
  | 'given'
  /** That file switched on or off, or another version that the player has taken from a market in its place. */
  | 'replaced'
  /** The file with other content. */
  | 'changed'
  /** What exists nowhere else: the settings of the game, and worlds in which the player has played. */
  | 'personal'
  /** The player has deleted a mod, a pack or a world that was given. */
  | 'deleted'
  /** Nothing: the file was never given, or is gone without being a mod, a pack or a world. */
  | 'absent'
  /** A file that came from elsewhere, in the same place or with the same mod in it. */
  | 'own'

/** What the giver has now: the same as before, another version, or nothing any more. */
type Now = 'same' | 'other' | 'none'

type Rule =
  /** The player goes on with what they have. */
  | 'leave'
  /** The game gets what the giver has now, or loses what the giver has dropped. */
  | 'follow'
  /** The same, and what the player had goes to the backups. */
  | 'follow, copy'
  /** The same as "follow", but the user has to tick it in the list that is shown before an update. */
  | 'ask'
  | 'ask, copy'

type Rules = Record<Mine, Record<Now, Rule>>

const MODPACK: Rules = {
  given: { same: 'follow', other: 'follow', none: 'follow' },
  replaced: { same: 'ask', other: 'follow', none: 'follow' },
  changed: { same: 'ask, copy', other: 'follow, copy', none: 'follow, copy' },
  personal: { same: 'ask, copy', other: 'ask, copy', none: 'ask, copy' },
  deleted: { same: 'ask', other: 'ask', none: 'leave' },
  absent: { same: 'ask', other: 'follow', none: 'leave' },
  own: { same: 'follow, copy', other: 'follow, copy', none: 'leave' },
}

/** The player may delete a mod while its upgrade is being downloaded. The upgrade then stays away, too. */
const MARKET: Rules = { ...MODPACK, deleted: { same: 'leave', other: 'leave', none: 'leave' } }

/** No server has the files of a friend, so that each leaves a copy. What the player has switched or changed stays when the friend drops it. */
const FRIEND: Rules = {
  ...MODPACK,
  given: { same: 'follow, copy', other: 'follow, copy', none: 'follow, copy' },
  replaced: { same: 'follow, copy', other: 'follow, copy', none: 'leave' },
  changed: { same: 'follow, copy', other: 'follow, copy', none: 'leave' },
  deleted: { same: 'follow', other: 'follow', none: 'leave' },
}

const RULES: Record<InstallKind, Rules> = { 'new-game': MODPACK, update: MODPACK, market: MARKET, friend: FRIEND }

/** Decides what becomes of a file that is not yet as its giver has it now. */
export const decide = (kind: InstallKind, mine: Mine, now: Now): Rule => RULES[kind][mine][now]
