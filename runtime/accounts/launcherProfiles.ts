import { writeFile } from 'node:fs/promises'
import { AUTHORITY_MICROSOFT } from '#shared/accounts/authorities'
import { createUserId } from '#shared/accounts/normalizeUserId'
import type { UserProfile } from '#shared/accounts/UserProfile'
import { handleOnlyExists } from '../files/presence.ts'
import { tryReadJson } from '../files/tryReadJson.ts'
import { normalizeGameProfile } from './yggdrasil/gameProfiles.ts'

// This file is about `launcher_profiles.json`, which belongs to the game's own launcher.

/** Creates `launcher_profiles.json` if it is missing: the installers of some mod loaders refuse a game folder without it. */
export async function ensureLauncherProfile(path: string): Promise<void> {
  const content = { clientToken: '', profiles: {}, selectedUser: {}, authenticationDatabase: {}, settings: {} }
  await writeFile(path, JSON.stringify(content, undefined, 2), { flag: 'wx' }).catch(handleOnlyExists)
}

/** Returns the accounts of the game's own launcher, with their tokens. */
export async function readLauncherAccounts(path: string): Promise<{ user: UserProfile; accessToken: unknown }[]> {
  const content = await tryReadJson(path)
  const selected = content?.selectedUser?.profile
  return Object.entries(content?.authenticationDatabase ?? {}).flatMap(([id, account]) => {
    const { username, accessToken, profiles } = Object(account)
    const players = Object.entries(Object(profiles)).map(([key, profile]) => ({ id: key, name: Object(profile).displayName }))
    const isUsable = username && typeof username === 'string' && players.length > 0 && players.every(({ name }) => typeof name === 'string')
    if (!isUsable) return []
    const user: UserProfile = {
      id: createUserId(id, AUTHORITY_MICROSOFT),
      username,
      authority: AUTHORITY_MICROSOFT,
      invalidated: false,
      // The token counts as expired, so that it is renewed at once.
      expiredAt: 0,
      profiles: Object.fromEntries(players.map((player) => [player.id, normalizeGameProfile(player)])),
      selectedProfile: players.some((player) => player.id === selected) ? selected : players[0]!.id,
    }
    return [{ user, accessToken }]
  })
}
