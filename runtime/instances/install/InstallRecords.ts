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
import { InstallWorkspace } from './InstallWorkspace.ts'
import { isInstallable } from './isInstallable.ts'
import { findSwitched } from './modSwitches.ts'
import { getGiven, pairFiles } from './pairFiles.ts'

/** Where each kind of installation is remembered. They go on side by side: a mod from a market must not end those of a friend. */
const PROFILE_NAMES: Record<InstallKind, string> = {
  'new-game': '.install-profile',
  update: '.install-profile',
  market: '.install-profile-market',
  friend: '.install-profile-friend',
}
export const PROFILES = [...new Set(Object.values(PROFILE_NAMES))]
const LOCK = 'instance-lock.json'
export const UNRESOLVED_FILES = 'unresolved-files.json'

// Made when they are first needed, since the start of the launcher would wait for it.
let lockFile: SafeIO<InstanceLock> | undefined
let profileFile: SafeIO<StoredProfile> | undefined
const getLockFile = () => (lockFile ??= createSafeIO(InstanceLockSchema))
const getProfileFile = () => (profileFile ??= createSafeIO(InstanceInstallLockSchema))

/** What is to be installed, and from where. */
export type InstallPlan = Pick<InstanceInstallLock, 'kind' | 'files' | 'upstream' | 'oldFiles' | 'untouched' | 'edit'>

/** A file that an installation could not bring. */
interface MissingFile extends InstanceFile {
  /** The path of the mod that has stayed in its place. */
  standIn?: string
}

/** Earlier versions did not write down the kind. */
type StoredProfile = Omit<InstanceInstallLock, 'kind'> & { kind?: InstallKind; isFromFriend?: boolean; declined?: InstanceFile[] }

/** The origin of files that no later version replaces. */
export const NO_UPSTREAM: InstanceUpstream = { type: 'peer', id: '' }
const hasUpstream = ({ upstream }: InstallPlan) => upstream.type !== 'peer' || !!upstream.id

/** What the folder of an instance says of its installations: the last one that completed, and those that have not. */
export class InstallRecords {
  constructor(private readonly instancePath: string) {}

  /**
   * What the modpack has put there, with the files of it that the player has brought. While the first files of a game are on
   * their way, that is nothing.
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

  /** A new installation, which nobody knows of yet. */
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

  /** The installations that have not completed. */
  async readProfiles(): Promise<InstanceInstallLock[]> {
    const profiles = await Promise.all(PROFILES.map((name) => this.#readProfile(join(this.instancePath, name))))
    return profiles.filter((profile) => profile !== undefined)
  }

  async #readProfile(path: string): Promise<InstanceInstallLock | undefined> {
    const stored = (await exists(path)) ? await getProfileFile().readIfExists(path) : undefined
    if (!stored) return undefined
    // Earlier versions kept the mods apart that the player did not want from an update.
    const { declined = [], ...known } = stored
    const profile = { ...known, files: [...known.files, ...declined], kind: known.kind ?? guessKind(stored) }
    if (stored.kind) return profile
    const place = this.#getProfilePath(profile)
    if (place === path) return profile
    // A game has only one list of its own files.
    if (await exists(place)) return { ...profile, kind: 'market' }
    await rename(path, place)
    return profile
  }

  /** @param name one of the `PROFILES`. An installation that has not completed counts even when all its files wait for their places. */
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

  /** Mods that have stayed because their next version could not be had, and that version, which the player has put beside them since. */
  async findOutlived(): Promise<{ files: InstanceFile[]; oldFiles: InstalledFile[] }> {
    const arrived = await this.#findBrought()
    const lock = arrived.length > 0 ? await getLockFile().readIfExists(join(this.instancePath, LOCK)) : undefined
    const installed = await Promise.all((lock?.files ?? []).map((file) => findSwitched(this.instancePath, file)))
    const pairs = arrived.flatMap(({ standIn, ...file }) => {
      const old = installed.some(matchPaths([file.path])) ? undefined : installed.find((each) => getGiven(each).path === standIn)
      // One that is off does no harm, and does not replace one that is on.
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
    // In its place may still be the file of the version before, or a folder.
    const areThere = await Promise.all(current.map(({ path, hashes }) => validateSha1(join(this.instancePath, path), hashes?.sha1, true).catch(() => false)))
    return files.map((file, index) => (areThere[index] ? { file: current[index]!, isThere: true } : { file, isThere: false }))
  }

  /** Whether the first files of the game are still to come. */
  async isNewGame(): Promise<boolean> {
    return (await this.readProfiles()).some(({ kind }) => kind === 'new-game')
  }

  /** Whether the game is whole without an installation, as it was before. */
  async canDoWithout(profile: InstanceInstallLock): Promise<boolean> {
    return profile.kind !== 'new-game' && !(await this.openWorkspace(profile).isMoving())
  }

  /** Remembers an installation until it completes. It takes the place of an earlier one of its kind. */
  async writeProfile(profile: InstanceInstallLock): Promise<void> {
    // The game may have been deleted meanwhile.
    await requireFolder(this.instancePath)
    const path = this.#getProfilePath(profile)
    const earlier = await getProfileFile().readIfExists(path)
    await getProfileFile().write(path, profile)
    if (earlier && earlier.workspace !== profile.workspace) await this.openWorkspace(earlier).delete()
  }

  /** The folders are found by their names: the instance may have been moved, and its files may come from anywhere. */
  openWorkspace({ workspace, backup }: Pick<InstanceInstallLock, 'workspace' | 'backup'>): InstallWorkspace {
    const name = basename(workspace)
    const isOwn = name.startsWith(this.#workspacePrefix)
    return new InstallWorkspace(
      this.instancePath,
      join(dirname(this.instancePath), isOwn ? name : `${this.#workspacePrefix}moved`),
      join(this.instancePath, '.backups', toFileName(basename(backup), '-')),
    )
  }

  /** Notes that all files of an installation that could be had are in their places. */
  async complete(profile: InstanceInstallLock): Promise<void> {
    const { kind, files, upstream, untouched = [], missingPath = [] } = profile
    const isMissing = matchPaths(missingPath)
    const isLeft = matchPaths([...untouched, ...missingPath])
    // Of thousands of files that have all changed as they should, nothing else has to be known.
    const earlier = hasUpstream(profile) && untouched.length + missingPath.length > 0 ? await this.readLock() : undefined
    const pairs = pairFiles(earlier?.files ?? [], files)
    if (hasUpstream(profile)) {
      // There, the game still has what came from the version before, or the player has deleted that and is asked again by the next.
      const left = pairs.flatMap(({ before, now }) => (before && [before, now].some((file) => file && isLeft(file)) ? before : []))
      const lock = { version: 1, files: [...files.filter((file) => !isLeft(file)), ...left], upstream, mtime: Date.now() }
      await getLockFile().write(join(this.instancePath, LOCK), lock)
    }
    // What no instance may hold needs no word. All else can be had later, such as when a folder is no longer in the way.
    const unresolved = pairs.flatMap(({ before, now }): MissingFile[] =>
      now && isMissing(now) && isInstallable(now.path) ? [{ ...now, standIn: before && getGiven(before).path }] : [],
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
    const installed = (await identify(lock.files)).map((file) => withProject(file, replaced.get(getModName(file))))
    // What the modpack itself wants there is no choice of the player's, except for whether it is switched on.
    const brought = new Map((await this.#findBrought()).map(({ standIn: _, ...file }) => [getModName(file), forgetDigest(getGiven(file))]))
    const pairs = pairFiles(installed, files).flatMap(({ before, now }) => (before && now ? [{ before, now, missing: brought.get(getModName(now)) }] : []))
    // Between a modpack and a market, a name alone tells nothing: many packs are called "1.20.zip".
    const replacements = pairs.filter(({ before, now, missing }) => missing || before.path === now.path || compareProjects(before, now))
    if (replacements.length === 0) return
    for (const { before, now, missing } of replacements) installed[installed.indexOf(before)] = missing ?? { ...now, original: getGiven(before) }
    await getLockFile().write(path, { ...lock, files: installed })
  }

  async discard(profile: InstanceInstallLock): Promise<void> {
    await this.openWorkspace(profile).delete()
    await unlink(this.#getProfilePath(profile)).catch(handleOnlyNotFound)
  }

  /** Deletes what was fetched for installations that nobody knows of any more. */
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

/** No source has what the player has brought, so that it must not go without a copy. What has no digest leaves one. */
const forgetDigest = (file: InstalledFile): InstalledFile => ({ ...file, hashes: {} })

/** A modpack that no market knows looked like files from a market that replace nothing. Those can go on as well as it. */
function guessKind({ oldFiles, isFromFriend }: StoredProfile): InstallKind {
  if (isFromFriend) return 'friend'
  if (!oldFiles) return 'update'
  return oldFiles.length > 0 ? 'market' : 'new-game'
}
