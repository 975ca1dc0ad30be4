import { unlink } from 'node:fs/promises'
import { join } from 'node:path'
import pLimit from 'p-limit'
import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceFile, InstanceInstallLock } from '#shared/instances/InstanceFile'
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import type {
  InstallInstanceFilesOptions,
  InstanceFileUpdate,
  InstanceInstallProblem,
  InstanceInstallServiceMethods,
} from '#shared/services/InstanceInstallService'
import { InstanceInstallServiceKey, ModpackServiceKey } from '#shared/services/keys'
import { InstanceInstallStatus } from '#shared/state/InstanceInstallStatus'
import { flattenErrors } from '../../core/errors/joinErrors.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../core/registry/keys.ts'
import { kPeerFacade } from '../../core/registry/PeerFacade.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { kFindService } from '../../core/services/findService.ts'
import { requireString } from '../../core/services/requireArgument.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { CancelledError } from '../../core/tasks/BaseTask.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { removeTemporaryFiles } from '../../files/temporaryFiles.ts'
import { LockKey } from '../../game/versions/LockKey.ts'
import { ResourceManager } from '../../resources/ResourceManager.ts'
import { kResourceWorker, type ResourceWorker } from '../../resources/ResourceWorker.ts'
import { InstanceService } from '../InstanceService.ts'
import { PlayedWorlds } from '../saves/PlayedWorlds.ts'
import { watchFiles } from '../watchFiles.ts'
import { avoidNameClashes } from './avoidNameClashes.ts'
import { findProjects } from './findProjects.ts'
import { getFriendOf } from './getFriendOf.ts'
import { rememberFriendMods } from './friendMods.ts'
import { getInstallProblems } from './getInstallProblems.ts'
import { InstallRecords, NO_UPSTREAM, PROFILES, type InstallPlan, UNRESOLVED_FILES } from './InstallRecords.ts'
import { InstallRun } from './InstallRun.ts'
import { InstanceFileOperationHandler } from './InstanceFileOperationHandler.ts'
import { MissingFilesError } from './MissingFilesError.ts'
import { nameUpgraded } from './nameUpgraded.ts'
import { getOriginal, type FindStaged } from './pairFiles.ts'
import { renameInSettings } from './renameInSettings.ts'
import { ResolveInstanceFileTask } from './ResolveInstanceFileTask.ts'
import { UpdateFinder } from './UpdateFinder.ts'
import { getWorld, replaceWorlds } from './worlds.ts'

/** Timeout for questions to the markets about a friend's files, in ms. Kept short, as both players may be in a network without internet. */
const FRIEND_PATIENCE = 5000

@ExposeServiceKey(InstanceInstallServiceKey)
export class InstanceInstallService extends AbstractService implements InstanceInstallServiceMethods {
  /** The running installations, and those that wait for their turn. */
  readonly #runs = new Set<InstallRun>()

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
    @Inject(kResourceWorker) private readonly worker: ResourceWorker,
    @Inject(CurseforgeV1Client) private readonly curseforge: CurseforgeV1Client,
    @Inject(ModrinthV2Client) private readonly modrinth: ModrinthV2Client,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
    @Inject(InstanceService) private readonly instances: InstanceService,
  ) {
    super(app)
  }

  async installInstanceFiles(options: InstallInstanceFilesOptions) {
    const { path, id } = options
    requireString(path)
    const install = async (run: InstallRun) => {
      this.log(`Install instance files into ${path}`, id)
      await this.#finishMoves(path)
      const plan = toPlan(options)
      await this.#discardOutdated(path, plan.friend)
      // The friend may have shared the game again while the player looked at the list.
      if (plan.friend) plan.files = (await this.#getSharedNow(plan.files)) ?? plan.files
      // The names are chosen now, since earlier installations of this instance have ended.
      if (plan.kind === 'market') plan.files = await avoidNameClashes(path, plan.files, plan.oldFiles ?? [], await this.#getResources())
      await this.#install(run, await new InstallRecords(path).createProfile(plan, id), { id })
      return plan.files.map((file) => file.path)
    }
    // A paused installation is cancelled, as this one would wait for it for ever. It can be resumed, unless this one replaces its record.
    return this.#runAlone(path, install, { endsPaused: true })
  }

  async previewInstanceFiles(options: InstallInstanceFilesOptions) {
    requireString(options.path)
    const plan = toPlan(options)
    const finder = await this.#createFinder()
    return (await finder.find(options.path, plan, await finder.findPairs(options.path, plan))).updates
  }

  async resumeInstanceInstall(path: string, overrides: InstanceFile[] = []) {
    requireString(path)
    return this.#runAlone(path, (run) => this.#resume(run, overrides))
  }

  async giveUpInstall(path: string) {
    requireString(path)
    await this.#getRuns(path)
      .find((run) => run.hasBegun)
      ?.end()
    await this.mutex.of(LockKey.instance(path)).runExclusive(async () => {
      await this.#finishMoves(path)
      const records = new InstallRecords(path)
      for (const profile of await records.readProfiles()) {
        if (await records.canDoWithout(profile)) await records.discard(profile)
      }
    })
  }

  async #resume(run: InstallRun, overrides: InstanceFile[]) {
    const { path } = run
    await this.#finishMoves(path)
    const records = new InstallRecords(path)
    const problems: InstanceInstallProblem[] = []
    for (const profile of await records.readProfiles()) {
      const files = profile.friend
        ? ((await this.#getSharedNow(profile.files)) ?? profile.files)
        : profile.files.map((file) => overrides.find((override) => override.path === file.path) ?? file)
      const resumed = { ...profile, files }
      try {
        await this.#install(run, resumed, { isRepeated: true })
      } catch (error) {
        // An update of another modpack can never complete.
        if ((error as Error).name === 'InstanceUpstreamError') await records.discard(profile)
        // The resumed files have the current names, which differ if the player has switched mods on or off.
        const found = getInstallProblems(error, resumed.files, records.openWorkspace(profile))
        if (!found) throw error
        problems.push(...found)
      }
    }
    return problems.length > 0 ? problems : undefined
  }

  async watchInstanceInstall(path: string) {
    requireString(path)
    return this.states.registerOrGet<InstanceInstallStatus>(getStatusId(path), async () => {
      const state = new InstanceInstallStatus()
      state.instance = path
      state.isInstalling = this.#getRuns(path).length > 0
      const records = new InstallRecords(path)
      const pending = new Map<string, number>()
      let places: ReturnType<typeof watchFiles> | undefined
      const followUnresolved = async () => {
        state.unresolvedFilesSet(await records.readUnresolved())
        void this.#removeOutlived(path).catch(this.error)
        void places?.close()
        const paths = state.unresolvedFiles.map((file) => file.path)
        places = paths.length > 0 && !watcher.closed ? watchFiles(path, paths, removeFound, this.error) : undefined
      }
      /** Updates the list of missing files when the player adds some by hand. */
      const removeFound = async () => {
        const files = await records.readUnresolved()
        if (files.length >= state.unresolvedFiles.length) return
        state.unresolvedFilesSet(files)
        await this.#removeOutlived(path).catch(this.error)
      }
      const inTurn = pLimit(1)
      const read = async (file: string) => {
        if (file === UNRESOLVED_FILES) return followUnresolved()
        try {
          pending.set(file, await records.countPendingFiles(file))
          state.pendingFileCountSet([...pending.values()].reduce((sum, count) => sum + count, 0))
          const canDoWithout = await Promise.all((await records.readProfiles()).map((profile) => records.canDoWithout(profile)))
          state.canGiveUpSet(canDoWithout.includes(true))
        } catch (cause) {
          this.error(new AnyError('InstanceInstallProfileError', `Fail to read ${file} of ${path}`, { cause }))
        }
      }
      this.mutex
        .of(LockKey.instance(path))
        .runExclusive(() => this.#finishMoves(path))
        .catch(this.error)
      // Files are read one after the other, so that an older state never overwrites a newer one.
      const watcher = watchFiles(path, [...PROFILES, UNRESOLVED_FILES], (file) => inTurn(read, file), this.error)
      return [state, () => Promise.all([watcher.close(), places?.close()])]
    })
  }

  async hasOpenInstall(path: string) {
    requireString(path)
    const records = new InstallRecords(path)
    const isOpen = async () => {
      const counts = await Promise.all(PROFILES.map((name) => records.countPendingFiles(name).catch(() => 0)))
      return counts.some((count) => count > 0)
    }
    if (!(await isOpen())) return false
    const mutex = this.mutex.of(LockKey.instance(path))
    if (!mutex.isLocked()) await mutex.runExclusive(() => this.#finishMoves(path))
    return isOpen()
  }

  async dismissUnresolvedFiles(path: string) {
    requireString(path)
    await unlink(join(path, UNRESOLVED_FILES)).catch(() => {})
  }

  /** Removes the old versions of mods whose new versions the player has added by hand: with both, the game does not start. */
  async #removeOutlived(path: string) {
    const { files, oldFiles } = await new InstallRecords(path).findOutlived()
    if (files.length > 0) await this.installInstanceFiles({ kind: 'market', path, files, oldFiles })
  }

  /** Runs one piece of work on an instance at a time, since each depends on the files that the one before has left. */
  async #runAlone<Result>(path: string, work: (run: InstallRun) => Promise<Result>, { endsPaused = false } = {}): Promise<Result> {
    const run = new InstallRun(path, endsPaused, () => this.#getRuns(path).some((other) => other.endsPaused && !other.hasBegun))
    this.#runs.add(run)
    this.#tellRuns(path)
    for (const other of this.#getRuns(path)) other.makeWay()
    const begin = () => {
      run.hasBegun = true
      this.instances.registerRemoveHandler(path, run.end)
      return work(run)
    }
    return this.mutex
      .of(LockKey.instance(path))
      .runExclusive(begin)
      .finally(() => {
        this.#runs.delete(run)
        this.#tellRuns(path)
        run.ended.resolve()
      })
  }

  #getRuns(path: string) {
    return [...this.#runs].filter((run) => run.path === path)
  }

  #tellRuns(path: string) {
    this.states.get<InstanceInstallStatus>(getStatusId(path))?.isInstallingSet(this.#getRuns(path).length > 0)
  }

  /**
   * Runs an installation. If it fails, it can be resumed, except for files from a market. If it is cancelled before any file was moved,
   * its record and its files are deleted.
   */
  async #install(run: InstallRun, profile: InstanceInstallLock, { id, isRepeated }: { id?: string; isRepeated?: boolean }) {
    const { path } = run
    const records = new InstallRecords(path)
    const finder = await this.#createFinder()
    const pairs = await finder.findPairs(path, profile)
    // If the game's first installation has never completed, the update takes its place. The user can give up neither, as the game would stay
    // incomplete.
    if (profile.kind === 'update' && (await records.isNewGame())) profile.kind = 'new-game'
    await records.writeProfile(profile)

    const workspace = records.openWorkspace(profile)
    // Partial files of a killed launcher would need space on the disk beside the complete ones.
    await removeTemporaryFiles(workspace.path, Date.now())
    const finished = new Set(profile.finishedPath)
    const resources = await this.#getResources()
    const handler = new InstanceFileOperationHandler(this.app.registry, resources, workspace, finished)
    const { curseforge, modrinth, logger } = this
    const explain = async (error: unknown) => {
      // The digests come from the friend's own files. If they differ, the friend has changed the files, and the user need not be asked to accept them.
      const isOther = flattenErrors([error]).some((failure) => (failure as Error).name === 'ChecksumNotMatchError')
      if (profile.friend && (isOther || !(await this.#getSharedNow(profile.files)))) {
        throw new AnyError('PeerGoneError', 'The player who shared these files is gone, or shares others now', { cause: error })
      }
      throw await MissingFilesError.explain(error, profile.files, workspace)
    }
    // A server may be down for a moment. Its files are only skipped at the second try.
    const askServers = isRepeated ? this.app.fetch : undefined
    const complete = () => this.#complete(path, profile)
    const findUpdates = async (findStaged?: FindStaged) => {
      const found = await finder.find(path, profile, pairs, findStaged)
      const bringsWorlds = profile.kind === 'friend' || profile.kind === 'update'
      const updates = bringsWorlds ? await replaceWorlds(path, found.updates, profile.untouched, findStaged) : found.updates
      await this.#assertNotPlayed(path, updates)
      return { ...found, updates }
    }
    const work = task(
      'installInstance',
      async function () {
        const { updates, refused } = await findUpdates()
        logger.log(`Instance install delta: ${updates.length} files`)
        if (refused.length > 0) logger.warn('These files have no place in the instance:', refused.map((file) => file.path).join(', '))
        const files = updates.filter(({ operation }) => operation.endsWith('add')).map(({ file }) => file)
        const patience = profile.friend ? FRIEND_PATIENCE : undefined
        const isFound = await this.yield(new ResolveInstanceFileTask(files, curseforge, modrinth, patience)).catch(() => {
          handler.asksFriendsFirst = true
          return false
        })
        if (isFound) await records.writeProfile(profile)
        // An upgrade from a market must not take a mod away without bringing the next version.
        const needsAll = profile.kind === 'market'
        // A friend who is offline may come back, so that files of friends are never skipped.
        const tasks = await handler.prepareInstallFilesTasks(files, needsAll || !!profile.friend, askServers)
        await this.all(tasks, { throwErrorImmediately: false }).catch(explain)
        if (this.isCancelled) throw new CancelledError()

        const missing = [...handler.unresolvable, ...refused]
        if (needsAll && missing.length > 0) throw createMissingError(missing)
        const supplied = files.filter((file) => !handler.unresolvable.has(file))
        const staged = new Map(supplied.map((file) => [getOriginal(file).path, workspace.getStagedPath(file.path)]))
        const startTime = Date.now()
        const findStaged: FindStaged = (file) => staged.get(getOriginal(file).path)
        const { updates: moves } = await findUpdates(findStaged)
        for (const { file, operation } of moves) if (operation.endsWith('add')) await workspace.rename(findStaged(file)!, file.path)
        // After a crash, the next start completes the moves, and needs to know which files were missing.
        profile.missingPath = missing.map((file) => file.path)
        await records.writeProfile(profile)
        // The last moment to cancel: from here on, files are moved.
        if (this.isCancelled) throw new CancelledError()
        const rename = () => renameInSettings(path, moves).catch(logger.error)
        await (run.moved = workspace.apply(moves, startTime).then(rename).then(complete))
        // A file from a market may have been there before, and the index may not know yet that it belongs to the market's project.
        const present = needsAll ? moves.filter(({ operation }) => operation === 'keep').map(({ file }) => file) : []
        await handler.updateResourceMetadata([...supplied, ...present], modrinth).catch(logger.error)
      },
      { instance: path, operationId: id, id },
    )
    try {
      await run.follow(work, this.submit)
    } catch (failure) {
      const error = failure as Error
      const isGivenUp = profile.kind === 'market' || (work.isCancelled && !run.isReplaced)
      if (isGivenUp && (await records.canDoWithout(profile))) await records.discard(profile)
      else if (!work.isCancelled) await records.writeProfile({ ...profile, finishedPath: [...finished] }).catch(this.error)
      if (error.name === 'Error') error.name = 'InstallInstanceFilesError'
      throw Object.assign(error, { installInstance: { instancePath: path } })
    } finally {
      handler.dispose()
    }
  }

  /**
   * Throws if the installation would change a world that is being played. Called before the download and after it, as the player
   * may open a world in the meantime.
   */
  async #assertNotPlayed(path: string, updates: InstanceFileUpdate[]) {
    const changed = updates.filter(({ operation }) => operation !== 'keep').flatMap(({ file }) => getWorld(file.path) ?? [])
    if (changed.length === 0) return
    const played = await this.app.registry.getOrCreate(PlayedWorlds)
    await played.assertNotPlayed([...new Set(changed)].map((world) => join(path, world)))
  }

  /** Completes installations that a crash has interrupted while files were being moved. */
  async #finishMoves(path: string) {
    const records = new InstallRecords(path)
    for (const profile of await records.readProfiles()) {
      if (await records.openWorkspace(profile).finish()) await this.#complete(path, profile)
    }
    await records.deleteStrays()
  }

  /** Completes an installation after its files were moved. The game only gets its new version now: before, its mods would have been missing. */
  async #complete(path: string, profile: InstanceInstallLock) {
    const { edit, friend, upstream } = profile
    if (edit) {
      const { instances } = await this.instances.getSharedInstancesState()
      const game = instances.find((each) => each.path === path)
      const name = game && nameUpgraded(game, edit.modpackVersion, instances)
      // Only these fields of the record are used, since it may come from a stranger.
      await this.instances.editInstance({ instancePath: path, ...(name && { name }), runtime: edit.runtime, modpackVersion: edit.modpackVersion, upstream })
    }
    if (friend) await rememberFriendMods(path, friend, profile.files)
    const records = new InstallRecords(path)
    if (profile.kind === 'market') await records.followMarket(profile, async (files) => findProjects(path, files, await this.#getResources()))
    await records.complete(profile)
  }

  /** Discards open installations of files that the friend no longer shares, as they would wait for ever. */
  async #discardOutdated(path: string, friend: string | undefined) {
    if (!friend) return
    const records = new InstallRecords(path)
    for (const profile of await records.readProfiles()) {
      if (profile.friend === friend && !(await this.#getSharedNow(profile.files))) await records.discard(profile)
    }
  }

  async #getSharedNow(files: InstanceFile[]) {
    const { registry } = this.app
    return registry.has(kPeerFacade) ? (await registry.get(kPeerFacade)).getSharedNow(files) : undefined
  }

  async #createFinder() {
    return new UpdateFinder(await this.#getResources(), this.worker, this.instances, async (upstream) => {
      const findService = await this.app.registry.getIfPresent(kFindService)
      const modpacks = await findService?.(ModpackServiceKey)
      // If the market does not answer, the files of the old version are unknown, and stay beside the new ones.
      await modpacks?.learnFiles(upstream).catch(this.error)
    })
  }

  /** Opened at the first use: pages already call this service while the launcher starts. */
  #getResources() {
    return this.app.registry.getOrCreate(ResourceManager)
  }
}

const getStatusId = (path: string) => `instance-install://${path}`

/** Converts a request. Files of a market or a friend have no modpack, as they may be added to any instance. */
const toPlan = (request: InstallInstanceFilesOptions): InstallPlan => ({
  ...request,
  friend: getFriendOf(request.files),
  upstream: ('upstream' in request && request.upstream) || NO_UPSTREAM,
})

function createMissingError(files: InstanceFile[]) {
  const names = files.map(({ path }) => path).join(', ')
  return new AnyError('FilesRefusedError', `These files cannot be installed: ${names}`, {}, { names })
}
