import { join } from 'node:path'
import type { InstalledFile } from '#shared/instances/InstanceFile'
import { getModName, getSwitchedPath } from '#shared/instances/switchedMods'
import { exists } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { getOriginal } from './pairFiles.ts'

/** File in the folder of an instance that lists the mods from friends. */
const FRIEND_MODS = 'friend-mods.json'

/** A mod as the friend shared it. The path tells whether it was on or off. */
type FriendMod = Pick<InstalledFile, 'path' | 'hashes' | 'isOwn'>

/** The mods of all friends, by the ids of the friends. */
async function readAll(instancePath: string): Promise<Record<string, FriendMod[] | undefined>> {
  return Object((await tryReadJson(join(instancePath, FRIEND_MODS))) ?? {})
}

/** The mods that the instance has got from a friend so far. Differences from them are changes of the player. */
export async function readFriendMods(instancePath: string, friend: string): Promise<FriendMod[]> {
  const mods = (await readAll(instancePath))[friend]
  return Array.isArray(mods) ? mods.filter((mod) => typeof mod?.path === 'string' && mod.hashes) : []
}

export async function rememberFriendMods(instancePath: string, friend: string, files: InstalledFile[]): Promise<void> {
  const mods = files
    .filter(({ path }) => path.startsWith('mods/'))
    .map((file): FriendMod => ({ path: getOriginal(file).path, hashes: getOriginal(file).hashes, isOwn: file.isOwn }))
  if (mods.length === 0) return
  const names = new Set(mods.map(getModName))
  const others = (await readFriendMods(instancePath, friend)).filter((mod) => !names.has(getModName(mod)))
  const areThere = await Promise.all(others.map(({ path }) => Promise.all([path, getSwitchedPath(path)].map((each) => exists(join(instancePath, each))))))
  const all = { ...(await readAll(instancePath)), [friend]: [...mods, ...others.filter((_, index) => areThere[index]!.includes(true))] }
  await replaceFile(join(instancePath, FRIEND_MODS), JSON.stringify(all))
}
