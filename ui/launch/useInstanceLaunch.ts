import { computed, reactive, shallowRef, type InjectionKey, type Ref } from 'vue'
import { isElyByAccount } from '#shared/accounts/isElyByAccount'
import type { UserProfile } from '#shared/accounts/UserProfile'
import type { Instance } from '#shared/instances/Instance'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { generateLaunchOptionsWithGlobal } from '#shared/launch/generateLaunchOptions'
import type { LaunchRequest, LaunchSide } from '#shared/launch/LaunchRequest'
import { AuthlibInjectorServiceKey, BaseServiceKey, ElyByServiceKey, InstanceModsServiceKey, LaunchServiceKey, UserServiceKey } from '#shared/services/keys'
import { useGlobalSettings } from '../shell/models/useGlobalSettings.ts'
import type { SettingsState } from '../shell/models/useSettingsState.ts'
import { useService } from '../shell/services/useService.ts'
import { createId } from '../shell/util/createId.ts'
import { createLaunches, type Launch, type LaunchStep } from './createLaunches.ts'
import { useGameProcesses } from './useGameProcesses.ts'

type InstanceLaunch = ReturnType<typeof useInstanceLaunch>
export const kInstanceLaunch: InjectionKey<InstanceLaunch> = Symbol('InstanceLaunch')

type SelectedGame = ReturnType<InstanceLaunch['getSelected']>

interface InstalledVersion {
  versionId: Ref<string | undefined>
  serverVersionId: Ref<string | undefined>
}

export function useInstanceLaunch(
  instance: Ref<Instance>,
  { versionId, serverVersionId }: InstalledVersion,
  java: Ref<JavaRecord | undefined>,
  userProfile: Ref<UserProfile>,
  settings: SettingsState,
  mods: Ref<readonly { modId: string }[]>,
  instances: Ref<readonly Instance[]>,
) {
  const launchService = useService(LaunchServiceKey)
  const { launch: startGame, kill: endGame } = launchService
  const { refreshUser } = useService(UserServiceKey)
  const { getOrInstallAuthlibInjector } = useService(AuthlibInjectorServiceKey)
  const { installAuthlib } = useService(ElyByServiceKey)
  const { countMods } = useService(InstanceModsServiceKey)
  const { getMemoryStatus } = useService(BaseServiceKey)
  const globalSettings = reactive(useGlobalSettings(settings))
  const launches = createLaunches(launchService)
  const { processes, refresh } = useGameProcesses()

  const getKey = (user: UserProfile, path: string) => `${user.id}@${path}`
  const key = computed(() => getKey(userProfile.value, instance.value.path))
  const listGames = (side: LaunchSide, path: string) => processes.value.filter((game) => game.side === side && game.options.gameDirectory === path)
  const gameProcesses = computed(() => listGames('client', instance.value.path))
  const error = shallowRef<unknown>()

  const getSelected = () => ({
    instance: instance.value,
    versions: { client: versionId.value, server: serverVersionId.value },
    javaPath: java.value?.path,
    user: userProfile.value,
    needsMicrophone: !!instance.value.runtime.labyMod || mods.value.some(({ modId }) => modId === 'voicechat'),
  })

  /**
   * Creates everything that the main process needs to start the game.
   * @param operationId id of the launch that needs the options, or empty
   * @param dry whether only to create the options, without installing anything for them
   */
  async function generateLaunchOptions(
    path: string,
    user: UserProfile,
    operationId: string,
    side: LaunchSide = 'client',
    overrides?: Partial<LaunchRequest>,
    dry = false,
    { instance, versions, javaPath } = getSelected(),
  ): Promise<LaunchRequest> {
    // Count the mods in the folder, as the page may not have loaded them yet.
    const [modCount, { total: totalMemory }] = await Promise.all([countMods(path), getMemoryStatus()])
    return generateLaunchOptionsWithGlobal({ ...instance, path }, user, (overrides?.version || versions[side]) ?? '', {
      ...globalSettings,
      token: getKey(user, path),
      operationId,
      side,
      overrides,
      dry,
      javaPath,
      modCount,
      totalMemory,
      getOrInstallAuthlibInjector,
      track: launches.track,
    })
  }

  /** Launches the selected instance. `selected` is an earlier result of `getSelected`, as the user may have selected another instance since. */
  function launch(side: LaunchSide = 'client', overrides?: Partial<LaunchRequest>, selected = getSelected()): Promise<void> {
    const operationId = createId()
    return launches.run(getKey(selected.user, selected.instance.path), operationId, async (launch) => {
      error.value = undefined
      try {
        await prepareAndStart(launch, operationId, side, overrides, selected)
      } catch (failure) {
        console.error(failure)
        // The user has cancelled the launch and does not need the error.
        if (launch.isCancelled) return
        // The dialog that starts servers shows the error itself.
        if (side === 'client') error.value = failure
        throw failure
      }
    })
  }

  async function prepareAndStart(launch: Launch, operationId: string, side: LaunchSide, overrides: Partial<LaunchRequest> | undefined, selected: SelectedGame) {
    const { user, needsMicrophone } = selected
    const { path, runtime } = selected.instance

    /** Runs a step without which the game can start, too. Returns whether the step has succeeded. */
    async function tryStep(step: LaunchStep, work: () => Promise<unknown>): Promise<boolean> {
      if (launch.isCancelled) return false
      try {
        await launches.track(launch.key, work(), step, operationId)
        return true
      } catch (error) {
        console.warn(`Went on without ${step}`, error)
        return false
      }
    }

    const request = await generateLaunchOptions(path, user, operationId, side, overrides, false, selected)
    if (side === 'client') {
      if (isElyByAccount(user.authority) && !request.disableElyByAuthlib) {
        // After a failure, the game starts without the library for Ely.by accounts. Its start would otherwise wait for the download again.
        request.disableElyByAuthlib = !(await tryStep('preparing-authlib', () => installAuthlib(runtime.minecraft)))
      }
      // A fast launch does not ask whether the account's token is still valid, but renews one that has expired.
      if (user.id && (!request.skipAssetsCheck || user.expiredAt < Date.now())) await tryStep('refreshing-user', () => refreshUser(user.id, { validate: true }))
      if (needsMicrophone) await tryStep('checking-permission', () => window.windowController.queryAudioPermission())
    }

    // Whether the user has deleted the instance during the launch. The list is empty while it is being loaded again.
    const isDeleted = instances.value.length > 0 && !instances.value.some((each) => each.path === path)
    if (launch.isCancelled || isDeleted) return
    launch.step = 'spawning-process'
    const pid = await startGame(request)
    if (launch.isCancelled) await endGame(pid)
    // The launch ends only when the game is in the list of running games, so that the game is always shown as launching or running.
    await refresh()
  }

  async function kill(side: LaunchSide = 'client', path = instance.value.path) {
    for (const game of listGames(side, path)) await endGame(game.pid)
    await refresh()
  }

  return {
    getSelected,
    launch,
    kill,
    generateLaunchOptions,
    /** Running clients of the selected instance. */
    gameProcesses,
    count: computed(() => gameProcesses.value.length),
    isServing: (path: string) => listGames('server', path).length > 0,
    /** Whether the server of an instance is ending, and still saving its worlds. */
    isStopping: (path: string) => listGames('server', path).some(({ isEnding }) => isEnding),
    isAnyPlayed: computed(() => processes.value.some(({ side }) => side === 'client')),
    /** Whether all running clients show their window. */
    windowReady: computed(() => gameProcesses.value.every(({ ready }) => ready)),
    launching: computed(launches.hasAny),
    /** Current step of the selected instance's launch, or empty. */
    launchingStatus: computed(() => launches.getStep(key.value)),
    error,
    /** Cancels the launch of the selected instance. If the game starts nevertheless, it is ended. */
    abort: () => launches.cancel(key.value),
    skipAuthLib: () => launches.skip(key.value, 'preparing-authlib'),
    skipRefresh: () => launches.skip(key.value, 'refreshing-user'),
    skipPermission: () => launches.skip(key.value, 'checking-permission'),
  }
}
