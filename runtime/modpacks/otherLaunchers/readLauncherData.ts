/*
 * Turns another launcher's data folder into a list of its instances and the locations of its
 * shared folders. The launcher type selects a layout, which finds the root, lists the parent
 * folders of the instances and parses each one; the vanilla type has no layout and takes its own
 * path through the same steps. One instance that fails to parse doesn't stop the others, whereas a
 * missing parent folder fails the whole call.
 */
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { OtherInstance, OtherLauncher, OtherLauncherData, OtherLauncherFolders } from '#shared/services/InstanceIOService'
import { exists, ENOENT_ERROR, isSystemError } from '../../files/presence.ts'
import { hasOwnGame } from '../../game/versions/hasOwnGame.ts'
import type { VersionMetadataService } from '../../game/versions/VersionMetadataService.ts'
import { parseCurseforgeInstance } from './curseforgeApp.ts'
import { findRoot } from './findRoot.ts'
import { findModrinthRoot, parseModrinthInstance } from './modrinthApp.ts'
import { detectMMCRoot, findGameFolder, findInstanceFolders, parseMultiMCInstance } from './multiMC.ts'
import { parseVanillaInstance, type FoundGames } from './officialLauncher.ts'

interface Layout {
  findRoot(path: string): Promise<string>
  /** Returns the folders in which the other launcher stores its instances. */
  findGames(root: string): Promise<string[]> | string[]
  /** @param modrinthApp data folder of the Modrinth app on this machine */
  parse(path: string, modrinthApp: string): Promise<OtherInstance>
  /**
   * Paths relative to the root. A kind left out here ends up like a folder that doesn't exist.
   */
  folders: Partial<OtherLauncherFolders>
}

const ROOT_NAMES = ['.minecraft', 'minecraft']

const LAYOUTS: Record<Exclude<OtherLauncher, 'vanilla'>, Layout> = {
  mmc: {
    findRoot: detectMMCRoot,
    findGames: findInstanceFolders,
    parse: parseMultiMCInstance,
    folders: { assets: 'assets', libraries: 'libraries' },
  },
  modrinth: {
    findRoot: findModrinthRoot,
    findGames: (root) => [join(root, 'profiles')],
    parse: parseModrinthInstance,
    folders: { assets: 'meta/assets', libraries: 'meta/libraries', versions: 'meta/versions', jre: 'meta/java_versions' },
  },
  curseforge: {
    findRoot: (path) => findRoot(path, 'Instances', ROOT_NAMES),
    findGames: (root) => [join(root, 'Instances')],
    parse: parseCurseforgeInstance,
    folders: { assets: 'Install/assets', libraries: 'Install/libraries', versions: 'Install/versions' },
  },
}

const OFFICIAL_FOLDERS: OtherLauncherFolders = { assets: 'assets', libraries: 'libraries', versions: 'versions', jre: 'jre' }

/** Reads the games of another launcher. Unreadable ones are skipped, and reported by name if they have worlds or mods. */
export async function readLauncherData(path: string, type: OtherLauncher, versions: VersionMetadataService, modrinthApp: string): Promise<OtherLauncherData> {
  const layout = type === 'vanilla' ? undefined : LAYOUTS[type]
  // This stays outside the try block, so errors from the search for the root reach the caller
  // unchanged.
  const root = await (layout?.findRoot(path) ?? findRoot(path, 'versions', ROOT_NAMES))
  try {
    const games = layout ? await readInstances(root, layout, modrinthApp) : await parseVanillaInstance(root, versions)
    return { ...games, folder: await findFolders(root, layout?.folders ?? OFFICIAL_FOLDERS) }
  } catch (cause) {
    // Parsing errors of single instances are caught in `readInstances`, so a missing path here
    // usually concerns the root's own structure, such as no "profiles" folder.
    if (!isSystemError(cause, ENOENT_ERROR)) throw cause
    throw new AnyError('BadInstance', `${root} is no folder of such a launcher.`, { cause }, { path: root })
  }
}

async function readInstances(root: string, { findGames, parse }: Layout, modrinthApp: string): Promise<FoundGames> {
  const folders: string[] = []
  for (const parent of await findGames(root)) {
    const entries = await readdir(parent, { withFileTypes: true })
    // Excluding files, rather than requiring directories, keeps symbolic links, for which
    // `isDirectory()` is false.
    folders.push(...entries.filter((entry) => !entry.isFile()).map(({ name }) => join(parent, name)))
  }
  const unreadable: string[] = []
  const read = await Promise.all(
    folders.map((folder) =>
      parse(folder, modrinthApp).catch(async () => {
        // The handler yields undefined, which leaves a gap in `read` that the filter below
        // removes. Folders without a game of their own are dropped silently.
        if (await hasOwnGame((await findGameFolder(folder)) ?? folder)) unreadable.push(basename(folder))
      }),
    ),
  )
  return { instances: read.filter((instance) => !!instance), unreadable }
}

async function findFolders(root: string, folders: Partial<OtherLauncherFolders>): Promise<OtherLauncherFolders> {
  // A folder that is undeclared or absent gives an empty string, which `findFolders` keeps for the
  // three required kinds but turns into a missing `jre` key.
  const find = async (name: string | undefined) => (name && (await exists(join(root, name))) ? join(root, name) : '')
  const [assets, libraries, versions, jre] = await Promise.all([folders.assets, folders.libraries, folders.versions, folders.jre].map(find))
  return { assets: assets!, libraries: libraries!, versions: versions!, ...(jre && { jre }) }
}
