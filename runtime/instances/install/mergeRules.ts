import type { InstallKind } from '#shared/instances/InstanceFile'

/** What the player has of a mod, a pack or any other file. */
export type PlayersFile =
  /** The file as it was installed from its source: the modpack, a market or a friend. */
  | 'installed'
  /** The installed file switched on or off, or another version that the player has taken from a market in its place. */
  | 'replaced'
  /** The installed file, but with changed content. */
  | 'changed'
  /** What exists nowhere else: the settings of the game, and worlds in which the player has played. */
  | 'personal'
  /** Nothing, as the player has deleted an installed mod, pack or world. */
  | 'deleted'
  /** Nothing, as the file was never installed, or is gone without being a mod, a pack or a world. */
  | 'absent'
  /** A file that came from elsewhere, in the same place or with the same mod in it. */
  | 'own'

/** What the source of a file has now: the same as before, another version, or nothing any more. */
type Now = 'same' | 'other' | 'none'

type Rule =
  /** The player's file stays as it is. */
  | 'leave'
  /** The game gets the source's present version, or loses the file if the source no longer has it. */
  | 'follow'
  /** Like "follow", but the player's file is moved to the backups. */
  | 'follow, copy'
  /**
   * The same as "follow", but without a tick in the list that the user sees before an update. The installation itself does not ask: it
   * knows from the plan's `untouched` what the user has not ticked.
   */
  | 'ask'
  | 'ask, copy'

type Rules = Record<PlayersFile, Record<Now, Rule>>

const MODPACK: Rules = {
  installed: { same: 'follow', other: 'follow', none: 'follow' },
  replaced: { same: 'ask', other: 'follow', none: 'follow' },
  changed: { same: 'ask, copy', other: 'follow, copy', none: 'follow, copy' },
  personal: { same: 'ask, copy', other: 'ask, copy', none: 'ask, copy' },
  deleted: { same: 'ask', other: 'ask', none: 'leave' },
  absent: { same: 'ask', other: 'follow', none: 'leave' },
  own: { same: 'ask, copy', other: 'follow, copy', none: 'leave' },
}

/** The player may delete a mod while its upgrade is being downloaded. The upgrade then stays away, too. */
const MARKET: Rules = {
  ...MODPACK,
  deleted: { same: 'leave', other: 'leave', none: 'leave' },
  own: { same: 'follow, copy', other: 'follow, copy', none: 'leave' },
}

/**
 * Replaced files of friends go to the backups, as no server has them. Files that the player has switched or changed stay when the
 * friend no longer has them.
 */
const FRIEND: Rules = {
  ...MODPACK,
  installed: { same: 'follow, copy', other: 'follow, copy', none: 'follow, copy' },
  replaced: { same: 'follow, copy', other: 'follow, copy', none: 'leave' },
  changed: { same: 'follow, copy', other: 'follow, copy', none: 'leave' },
  deleted: { same: 'follow', other: 'follow', none: 'leave' },
  own: { same: 'follow, copy', other: 'follow, copy', none: 'leave' },
}

const RULES: Record<InstallKind, Rules> = { 'new-game': MODPACK, update: MODPACK, market: MARKET, friend: FRIEND }

/** Decides what happens to a file that differs from the present version of its source. */
export const decide = (kind: InstallKind, file: PlayersFile, now: Now): Rule => RULES[kind][file][now]
