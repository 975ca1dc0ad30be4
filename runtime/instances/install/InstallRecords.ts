import { readFile, unlink } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { InstalledFile, InstallKind, InstanceFile, InstanceInstallLock, InstanceLock } from '#shared/instances/InstanceFile'
import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import { compareProjects } from '#shared/instances/modIdentity'
import { getModName, isOff, matchPaths } from '#shared/instances/switchedMods'
import { InstanceInstallLockSchema, InstanceLockSchema } from '#shared/schemas/instance'
import { toFileName } from '#shared/util/fileNames'
import { validateSha1 } from '../../files/checksum.ts'
import { requireFolder } from '../../files/makeFolder.ts'
import { exists, handleOnlyNotFound } from '../../files/presence.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { rename } from '../../files/rename.js'
import { replaceFile } from '../../files/replaceFile.ts'
import { createSafeIO, type SafeIO } from '../../files/safeFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { findBackupFolder } from '../findBackupFolder.ts'
import { getWorkspacePrefix, listWorkspaces } from '../InstanceFolders.ts'
import { withProject } from './findProjects.ts'
import { getFriendOf } from './getFriendOf.ts'
import { InstallWorkspace } from './InstallWorkspace.ts'
import { isInstallable } from './isInstallable.ts'
import { findSwitched } from './modSwitches.ts'
import { getOriginal, pairFiles } from './pairFiles.ts'

/**
 * File name of the record of each kind of installation. There are several, so that a mod from a market does not discard the rest of
 * a friend's mods.
 */
const PROFILE_NAMES: Record<InstallKind, string> = {
  'new-game': '.install-profile',
  update: '.install-profile',
  market: '.install-profile-market',
  friend: '.install-profile-friend',
}
export const PROFILES = [...new Set(Object.values(PROFILE_NAMES))]
const LOCK = 'instance-lock.json'
export const UNRESOLVED_FILES = 'unresolved-files.json'

// The readers of installation records are created at their first use, since this would delay the start of the launcher.
let lockFile: SafeIO<InstanceLock> | undefined
let profileFile: SafeIO<StoredProfile> | undefined
const getLockFile = () => (lockFile ??= createSafeIO(InstanceLockSchema))
const getProfileFile = () => (profileFile ??= createSafeIO(InstanceInstallLockSchema))

/** What is to be installed, and from where. */
export type InstallPlan = Pick<InstanceInstallLock, 'kind' | 'friend' | 'files' | 'upstream' | 'oldFiles' | 'untouched' | 'edit'>

/** A file that no source had. */
interface MissingFile extends InstanceFile {
  /** Path of the file's earlier version, which was kept instead. */
  standIn?: string
}

/** The record of an installation. Earlier versions of the launcher stored no kind. */
type StoredProfile = Omit<InstanceInstallLock, 'kind'> & { kind?: InstallKind; isFromFriend?: boolean; declined?: InstanceFile[] }

/** Stands for the modpack of an installation without one, such as that of files from a friend. */
export const NO_UPSTREAM: InstanceUpstream = { type: 'peer', id: '' }
const hasUpstream = ({ upstream }: InstallPlan) => upstream.type !== 'peer' || !!upstream.id

/** The records of installations in the folder of an instance: the last completed one, and those that can be resumed. */
export class InstallRecords {
  constructor(private readonly instancePath: string) {}

  /**
   * The files that the modpack put into the instance, and those of its missing files that the player has added since. The list is
   * empty while the first installation of the game is still open.
   */
  async readLock(): Promise<InstanceLock | undefined> {
    const lock = await getLockFile().readIfExists(join(this.instancePath, LOCK))
    if (lock) {
      const isKnown = matchPaths(lock.files.map(({ path }) => path))
      const brought = (await this.#findBrought()).filter((file) => !isKnown(file))
      return { ...lock, files: [...brought.map(forgetDigest), ...lock.files] }
    }
    const first = (await this.readProfiles()).find((profile) => profile.kind === 'new-game' && hasUpstream(profile))
    return first && { version: 1, files: [], upstream: first.upstream, mtime: first.mtime }
  }

  /** Creates the record of a new installation, without writing it. */
  async createProfile(plan: InstallPlan, id: string | undefined): Promise<InstanceInstallLock> {
    const now = new Date()
    const backup = await findBackupFolder(this.instancePath, now)
    return {
      ...plan,
      version: hasUpstream(plan) ? 0 : 1,
      mtime: now.getTime(),
      finishedPath: [],
      backup,
      workspace: join(dirname(this.instancePath), `${this.#workspacePrefix}${toFileName(id || `${now.getTime()}`)}`),
    }
  }

  /** Reads the records of all open installations. */
  async readProfiles(): Promise<InstanceInstallLock[]> {
    const profiles = await Promise.all(PROFILES.map((name) => this.#readProfile(join(this.instancePath, name))))
    return profiles.filter((profile) => profile !== undefined)
  }

  async #readProfile(path: string): Promise<InstanceInstallLock | undefined> {
    const stored = (await exists(path)) ? await getProfileFile().readIfExists(path) : undefined
    if (!stored) return undefined
    // Earlier versions of the launcher had a separate list for the mods that the player did not want from an update.
    const { declined = [], ...known } = stored
    const files = [...known.files, ...declined]
    const profile = { ...known, files, kind: known.kind ?? guessKind(stored), friend: getFriendOf(files) }
    if (stored.kind) return profile
    const place = this.#getProfilePath(profile)
    if (place === path) return profile
    // Another installation of the game's own files is open. This one continues like files from a market.
    if (await exists(place)) return { ...profile, kind: 'market' }
    await rename(path, place)
    return profile
  }

  /**
   * Number of files that an open installation still has to install. At least 1, until the installation has completed.
   * @param name file name of the installation's record, one of the `PROFILES`
   */
  async countPendingFiles(name: string): Promise<number> {
    const text = await readFile(join(this.instancePath, name), 'utf8').catch(handleOnlyNotFound)
    if (!text?.trim()) return 0
    const { files, finishedPath, untouched } = JSON.parse(text)
    if (!Array.isArray(files)) return 0
    const isUntouched = matchPaths(Array.isArray(untouched) ? untouched : [])
    return Math.max(1, files.filter((file) => !isUntouched(file)).length - (Array.isArray(finishedPath) ? finishedPath.length : 0))
  }

  /** The files that the last installation could not bring, without those that the player has put there since. */
  async readUnresolved(): Promise<InstanceFile[]> {
    return (await this.#readMissing()).flatMap(({ file, isThere }) => (isThere ? [] : [file]))
  }

  /**
   * Finds old mods and packs that were kept because no source had their next version, and that version, which the player has added
   * by hand since.
   */
  async findOutlived(): Promise<{ files: InstanceFile[]; oldFiles: InstalledFile[] }> {
    const arrived = await this.#findBrought()
    const lock = arrived.length > 0 ? await getLockFile().readIfExists(join(this.instancePath, LOCK)) : undefined
    const installed = await Promise.all((lock?.files ?? []).map((file) => findSwitched(this.instancePath, file)))
    const pairs = arrived.flatMap(({ standIn, ...file }) => {
      const old = installed.some(matchPaths([file.path])) ? undefined : installed.find((each) => getOriginal(each).path === standIn)
      // A new version that is switched off does not replace an old one that is on. An old one that is off does no harm.
      return old && !isOff(old) && !isOff(file) ? [{ file, old }] : []
    })
    return { files: pairs.map(({ file }) => file), oldFiles: pairs.map(({ old }) => old) }
  }

  async #findBrought(): Promise<MissingFile[]> {
    return (await this.#readMissing()).flatMap(({ file, isThere }) => (isThere && file.hashes?.sha1 ? [file] : []))
  }

  async #readMissing(): Promise<{ file: MissingFile; isThere: boolean }[]> {
    const content: unknown = await tryReadJson(join(this.instancePath, UNRESOLVED_FILES))
    const files: MissingFile[] = Array.isArray(content) ? content.filter((file) => typeof file?.path === 'string') : []
    const current = await Promise.all(files.map((file) => findSwitched(this.instancePath, file)))
    // Compare the content, as a file of the earlier version or a folder may have this path.
    const areThere = await Promise.all(current.map(({ path, hashes }) => validateSha1(join(this.instancePath, path), hashes?.sha1, true).catch(() => false)))
    return files.map((file, index) => (areThere[index] ? { file: current[index]!, isThere: true } : { file, isThere: false }))
  }

  /** Whether the first installation of the game is still open. */
  async isNewGame(): Promise<boolean> {
    return (await this.readProfiles()).some(({ kind }) => kind === 'new-game')
  }

  /** Whether an installation can be discarded. The game must have been complete before, and no file may have been moved yet. */
  async canDoWithout(profile: InstanceInstallLock): Promise<boolean> {
    return profile.kind !== 'new-game' && !(await this.openWorkspace(profile).isMoving())
  }

  /** Writes the record of an open installation. It replaces an earlier one of its kind. */
  async writeProfile(profile: InstanceInstallLock): Promise<void> {
    // If the game has been deleted meanwhile, reject before its folder is created again.
    await requireFolder(this.instancePath)
    const path = this.#getProfilePath(profile)
    const earlier = await getProfileFile().readIfExists(path)
    await getProfileFile().write(path, profile)
    if (earlier && earlier.workspace !== profile.workspace) await this.openWorkspace(earlier).delete()
  }

  /**
   * Opens the workspace of an installation. Only the names of the stored folders count: the instance may have been moved, or the
   * record may come from a stranger.
   */
  openWorkspace({ workspace, backup }: Pick<InstanceInstallLock, 'workspace' | 'backup'>): InstallWorkspace {
    const name = basename(workspace)
    const isOwn = name.startsWith(this.#workspacePrefix)
    return new InstallWorkspace(
      this.instancePath,
      join(dirname(this.instancePath), isOwn ? name : `${this.#workspacePrefix}moved`),
      join(this.instancePath, '.backups', toFileName(basename(backup), '-')),
    )
  }

  /** Records that an installation has completed. */
  async complete(profile: InstanceInstallLock): Promise<void> {
    const { kind, files, upstream, untouched = [], missingPath = [] } = profile
    const isMissing = matchPaths(missingPath)
    const isLeft = matchPaths([...untouched, ...missingPath])
    // The earlier version's list of files is only read if some of these were kept, as it can have thousands of entries.
    const earlier = hasUpstream(profile) && untouched.length + missingPath.length > 0 ? await this.readLock() : undefined
    const pairs = pairFiles(earlier?.files ?? [], files)
    if (hasUpstream(profile)) {
      // For files that were not installed, the list keeps the entry of the earlier version: the next update compares the game with
      // it. A file that the modpack no longer has is the player's own if they keep it.
      const left = pairs.flatMap(({ before, now }) => (before && now && [before, now].some(isLeft) ? before : []))
      const lock = { version: 1, files: [...files.filter((file) => !isLeft(file)), ...left], upstream, mtime: Date.now() }
      await getLockFile().write(join(this.instancePath, LOCK), lock)
    }
    // Only files that may be installed are listed as missing: the player can still add these. The game does not need disabled mods.
    const unresolved = pairs.flatMap(({ before, now }): MissingFile[] =>
      now && isMissing(now) && isInstallable(now.path) && !isOff(now) ? [{ ...now, standIn: before && getOriginal(before).path }] : [],
    )
    if (unresolved.length > 0) await replaceFile(join(this.instancePath, UNRESOLVED_FILES), JSON.stringify(unresolved))
    else if (kind === 'update') await unlink(join(this.instancePath, UNRESOLVED_FILES)).catch(handleOnlyNotFound)
    await this.discard(profile)
  }

  /**
   * Notes what the player has taken from a market in place of the modpack's files, so that its next version replaces that.
   * @param identify adds what else is known of the projects that files belong to
   */
  async followMarket({ files, oldFiles = [] }: InstanceInstallLock, identify: (files: InstalledFile[]) => Promise<InstalledFile[]>) {
    const path = join(this.instancePath, LOCK)
    const lock = await getLockFile().readIfExists(path)
    if (!lock) return
    const replaced = new Map(oldFiles.map((file) => [getModName(file), file]))
    // The player had added these missing files of the modpack, and has now replaced them. They are not asked for again.
    const missing = await this.#readMissing()
    const others = missing.filter(({ file, isThere }) => isThere || !replaced.has(getModName(file)))
    if (others.length < missing.length) await replaceFile(join(this.instancePath, UNRESOLVED_FILES), JSON.stringify(others.map(({ file }) => file)))
    const installed = (await identify(lock.files)).map((file) => withProject(file, replaced.get(getModName(file))))
    // A missing file of the modpack that the player has added is not the player's own choice, except for whether it is switched on.
    const brought = new Map((await this.#findBrought()).map(({ standIn: _, ...file }) => [getModName(file), forgetDigest(getOriginal(file))]))
    const pairs = pairFiles(installed, files).flatMap(({ before, now }) => (before && now ? [{ before, now, missing: brought.get(getModName(now)) }] : []))
    // Between a modpack and a market, a name alone tells nothing: many packs are called "1.20.zip".
    const replacements = pairs.filter(({ before, now, missing }) => missing || before.path === now.path || compareProjects(before, now))
    if (replacements.length === 0) return
    for (const { before, now, missing } of replacements) installed[installed.indexOf(before)] = missing ?? { ...now, original: getOriginal(before) }
    await getLockFile().write(path, { ...lock, files: installed })
  }

  async discard(profile: InstanceInstallLock): Promise<void> {
    await this.openWorkspace(profile).delete()
    await unlink(this.#getProfilePath(profile)).catch(handleOnlyNotFound)
  }

  /** Deletes the workspaces that belong to no open installation. */
  async deleteStrays(): Promise<void> {
    const known = (await this.readProfiles()).map((profile) => this.openWorkspace(profile).path)
    const strays = (await listWorkspaces(this.instancePath)).filter((path) => !known.includes(path))
    await Promise.allSettled(strays.map(removeFolder))
  }

  get #workspacePrefix() {
    return getWorkspacePrefix(basename(this.instancePath))
  }

  #getProfilePath({ kind }: InstanceInstallLock) {
    return join(this.instancePath, PROFILE_NAMES[kind])
  }
}

/** Removes the digests of a file that the player has added. An update then keeps a copy of it, which matters as no source has the file. */
const forgetDigest = (file: InstalledFile): InstalledFile => ({ ...file, hashes: {} })

/** Guesses the kind for records of earlier versions. They stored a modpack without a market like files from a market that replace nothing. */
function guessKind({ oldFiles, isFromFriend }: StoredProfile): InstallKind {
  if (isFromFriend) return 'friend'
  if (!oldFiles) return 'update'
  return oldFiles.length > 0 ? 'market' : 'new-game'
}
