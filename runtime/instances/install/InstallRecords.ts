import { rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { InstanceFile, InstanceInstallLock, InstanceLock } from '#shared/instances/InstanceFile'
import { InstanceInstallLockSchema, InstanceLockSchema } from '#shared/schemas/instance'
import { toFileName } from '../../files/fileNames.ts'
import { exists, isTaken } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { createSafeIO, type SafeIO } from '../../files/safeFile.ts'
import { getWorkspacePrefix } from '../InstanceFolders.ts'
import { InstallWorkspace } from './InstallWorkspace.ts'

export const PROFILES = ['.install-profile', '.install-profile-market']
export const UNRESOLVED_FILES = 'unresolved-files.json'

// Made when they are first needed, since the start of the launcher would wait for it.
let lockFile: SafeIO<InstanceLock> | undefined
let profileFile: SafeIO<InstanceInstallLock> | undefined
const getLockFile = () => (lockFile ??= createSafeIO(InstanceLockSchema))
const getProfileFile = () => (profileFile ??= createSafeIO(InstanceInstallLockSchema))

/** What is to be installed, and from where. */
export type InstallPlan = Pick<InstanceInstallLock, 'files' | 'upstream' | 'oldFiles' | 'isFromFriend' | 'untouched'>

/** What the folder of an instance says of its installations: the last one that completed, and those that have not. */
export class InstallRecords {
  constructor(private readonly instancePath: string) {}

  async readLock(): Promise<InstanceLock | undefined> {
    return getLockFile().readIfExists(join(this.instancePath, 'instance-lock.json'))
  }

  /** A new installation, which nobody knows of yet. */
  async createProfile(plan: InstallPlan, id: string | undefined): Promise<InstanceInstallLock> {
    const now = new Date()
    const backups = join(this.instancePath, '.backups')
    const name = toFileName(now.toLocaleString(), '-')
    let backup = join(backups, name)
    for (let number = 1; await isTaken(backup); number++) backup = join(backups, `${name} (${number})`)
    return {
      ...plan,
      version: plan.oldFiles ? 1 : 0,
      mtime: now.getTime(),
      finishedPath: [],
      backup,
      workspace: join(dirname(this.instancePath), `${this.#workspacePrefix}${toFileName(id || `${now.getTime()}`)}`),
    }
  }

  /** The installations that have not completed. */
  async readProfiles(): Promise<InstanceInstallLock[]> {
    const paths = PROFILES.map((name) => join(this.instancePath, name))
    const profiles = await Promise.all(paths.map(async (path) => ((await exists(path)) ? getProfileFile().readIfExists(path) : undefined)))
    return profiles.filter((profile) => profile !== undefined)
  }

  /** Remembers an installation until it completes. It takes the place of an earlier one of its kind. */
  async writeProfile(profile: InstanceInstallLock): Promise<void> {
    const path = this.#getProfilePath(profile)
    const earlier = await getProfileFile().readIfExists(path)
    await getProfileFile().write(path, profile)
    if (earlier && earlier.workspace !== profile.workspace) await this.openWorkspace(earlier).delete()
  }

  /** The folders are found by their names: the instance may have been moved, and its files may come from anywhere. */
  openWorkspace({ workspace, backup }: InstanceInstallLock): InstallWorkspace {
    const name = basename(workspace)
    const isOwn = name.startsWith(this.#workspacePrefix)
    return new InstallWorkspace(
      this.instancePath,
      join(dirname(this.instancePath), isOwn ? name : `${this.#workspacePrefix}moved`),
      join(this.instancePath, '.backups', toFileName(basename(backup), '-')),
    )
  }

  /** Notes that all files of an installation are in their places. */
  async complete(profile: InstanceInstallLock): Promise<void> {
    const { files, upstream, oldFiles, untouched = [] } = profile
    if (!oldFiles) {
      // What was left alone still came from the version before.
      const left = untouched.length > 0 ? ((await this.readLock())?.files ?? []).filter(({ path }) => untouched.includes(path)) : []
      const lock = { version: 1, files: [...files, ...left], upstream, mtime: Date.now(), untouched: left.map(({ path }) => path) }
      await getLockFile().write(join(this.instancePath, 'instance-lock.json'), lock)
    }
    await this.discard(profile)
  }

  async discard(profile: InstanceInstallLock): Promise<void> {
    await this.openWorkspace(profile).delete()
    await rm(this.#getProfilePath(profile), { force: true })
  }

  async writeUnresolved(files: InstanceFile[]): Promise<void> {
    await replaceFile(join(this.instancePath, UNRESOLVED_FILES), JSON.stringify(files))
  }

  get #workspacePrefix() {
    return getWorkspacePrefix(basename(this.instancePath))
  }

  #getProfilePath({ oldFiles }: InstanceInstallLock) {
    return join(this.instancePath, PROFILES[oldFiles ? 1 : 0]!)
  }
}
