/*
 * Finds the folders in which MultiMC keeps its instances and translates one instance into the
 * options of this launcher. A search starts with `detectMMCRoot`, whose result
 * `findInstanceFolders` expects as its root; the instance folders found there suit
 * `parseMultiMCInstance`. That function combines two files: `instance.cfg` gives the settings and
 * `mmc-pack.json` the versions of the game and its loaders. Both must be readable, or the promise
 * rejects.
 */
import { readdir, readFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import splitWords from 'string-argv'
import type { MMCModpackManifest } from '#shared/modpacks/manifests'
import { parseCFG } from '#shared/modpacks/parseCFG'
import type { OtherInstance } from '#shared/services/InstanceIOService'
import { parseJson } from '../../files/parseJson.ts'
import { exists, isDirectory } from '../../files/presence.ts'
import { findRoot } from './findRoot.ts'
import { parseServerAddress } from './parseServerAddress.ts'

const SETTINGS = 'instance.cfg'

export const detectMMCRoot = (path: string) => findRoot(path, 'instances')

/** Returns the folders in which MultiMC stores instances. Its settings may name one, or the user may have chosen it directly. */
export async function findInstanceFolders(root: string): Promise<string[]> {
  const names = await readdir(root)
  // A settings file that cannot be read counts as empty, so it adds no place and does not stop the
  // search.
  const settings = await Promise.all(names.filter((name) => name.endsWith('.cfg')).map((name) => readFile(join(root, name), 'utf8').catch(() => '')))
  // A relative `InstanceDir` is resolved from the root, while an absolute one replaces it. The set
  // below drops repeats, such as "InstanceDir=instances".
  const places = ['instances', ...settings.map((text) => parseCFG(text).InstanceDir)].filter((place) => !!place).map((place) => resolve(root, place!))
  const folders: string[] = []
  for (const place of new Set(places)) if (await isDirectory(place)) folders.push(place)
  if (folders.length > 0) return folders

  // If the root is itself an instance, its siblings are wanted too, so the search moves up one
  // level.
  const parent = names.includes(SETTINGS) ? dirname(root) : root
  const areGames = await Promise.all((await readdir(parent)).map((name) => exists(join(parent, name, SETTINGS))))
  // One child with settings is enough to accept the parent. Otherwise the usual folder is
  // returned, even though it was not found above.
  return [areGames.includes(true) ? parent : join(root, 'instances')]
}

/** Returns the game folder of an instance, which is a subfolder. */
export async function findGameFolder(path: string): Promise<string | undefined> {
  for (const name of ['.minecraft', 'minecraft']) {
    if (await isDirectory(join(path, name))) return join(path, name)
  }
  return undefined
}

/** Ids of the components in `mmc-pack.json`. They differ from those in modpacks. */
const COMPONENTS = {
  minecraft: ['net.minecraft'],
  forge: ['net.minecraftforge'],
  neoForged: ['net.neoforged', 'net.neoforge'],
  fabricLoader: ['net.fabricmc.fabric-loader'],
  quiltLoader: ['org.quiltmc.quilt-loader', 'net.quiltmc.quilt-loader'],
  optifine: ['optifine.Optifine'],
}

export async function parseMultiMCInstance(path: string): Promise<OtherInstance> {
  const settings = parseCFG(await readFile(join(path, SETTINGS), 'utf8'))
  const pack: MMCModpackManifest['json'] = parseJson(await readFile(join(path, 'mmc-pack.json'), 'utf8'))
  // An absent or empty setting gives undefined, but "0" gives 0, as the text is tested before it
  // is parsed.
  const getNumber = (key: string) => (settings[key] ? Number.parseInt(settings[key]) : undefined)
  /** Whether the instance has its own values for a group of settings. Otherwise, they are old, or those of all instances. */
  const isOwn = (group: string) => settings[`Override${group}`] !== 'false'
  // An empty array leaves both sizes undefined, and then no resolution is set below. A size of 0
  // has the same effect.
  const [width, height] = isOwn('Window') ? [getNumber('MinecraftWinWidth'), getNumber('MinecraftWinHeight')] : []
  // The first component with one of the ids counts. A loader that the instance lacks gets an empty
  // version, not undefined.
  const getVersion = (uids: string[]) => pack.components.find(({ uid }) => uids.includes(uid))?.version ?? ''
  const runtime = Object.fromEntries(Object.entries(COMPONENTS).map(([name, uids]) => [name, getVersion(uids)]))

  return {
    path,
    gameDirectory: await findGameFolder(path),
    options: {
      name: settings.name,
      java: isOwn('JavaLocation') ? settings.JavaPath : undefined,
      server: settings.JoinServerOnLaunch === 'true' ? parseServerAddress(settings.JoinServerOnLaunchAddress) : undefined,
      ...(settings.OverrideMemory === 'true' && {
        assignMemory: true,
        minMemory: getNumber('MinMemAlloc'),
        maxMemory: getNumber('MaxMemAlloc'),
      }),
      showLog: settings.ShowConsole && isOwn('Console') ? settings.ShowConsole === 'true' : undefined,
      description: settings.notes,
      vmOptions: settings.JvmArgs && isOwn('JavaArgs') ? splitWords(settings.JvmArgs) : undefined,
      lastPlayedDate: getNumber('lastLaunchTime'),
      // MultiMC stores this time in seconds, the others in ms.
      playtime: (getNumber('totalTimePlayed') ?? 0) * 1000,
      resolution: width && height ? { width, height, fullscreen: false } : undefined,
      ...(pack.formatVersion === 1 && { runtime }),
    },
  }
}
