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

/** Starts and ends the games of the selected instance. */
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

  /** All that a launch takes of what is selected. */
  const getSelected = () => ({
    instance: instance.value,
    versions: { client: versionId.value, server: serverVersionId.value },
    javaPath: java.value?.path,
    user: userProfile.value,
    needsMicrophone: !!instance.value.runtime.labyMod || mods.value.some(({ modId }) => modId === 'voicechat'),
  })

  /**
   * @param operationId names the launch that the options are for, if any
   * @param dry whether to only look at the options, and install nothing for them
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
    // The list of mods may still be on its way.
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

  /** Launches what is selected now, or was before. The user may select something else meanwhile. */
  function launch(side: LaunchSide = 'client', overrides?: Partial<LaunchRequest>, selected = getSelected()): Promise<void> {
    const operationId = createId()
    return launches.run(getKey(selected.user, selected.instance.path), operationId, async (launch) => {
      error.value = undefined
      try {
        await prepareAndStart(launch, operationId, side, overrides, selected)
      } catch (failure) {
        console.error(failure)
        // Nobody waits for the game any more.
        if (launch.isCancelled) return
        // The dialog that starts servers tells it itself.
        if (side === 'client') error.value = failure
        throw failure
      }
    })
  }

  async function prepareAndStart(launch: Launch, operationId: string, side: LaunchSide, overrides: Partial<LaunchRequest> | undefined, selected: SelectedGame) {
    const { user, needsMicrophone } = selected
    const { path, runtime } = selected.instance

    /** The game starts without these, if need be. Answers whether the step has succeeded. */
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
        // Or the start of the game would wait for it once more.
        request.disableElyByAuthlib = !(await tryStep('preparing-authlib', () => installAuthlib(runtime.minecraft)))
      }
      if (user.id && !request.skipAssetsCheck) await tryStep('refreshing-user', () => refreshUser(user.id, { validate: true }))
      if (needsMicrophone) await tryStep('checking-permission', () => window.windowController.queryAudioPermission())
    }

    // All of this takes a while, in which the player may have deleted the game. While the list is loaded anew, it is empty.
    const isDeleted = instances.value.length > 0 && !instances.value.some((each) => each.path === path)
    if (launch.isCancelled || isDeleted) return
    launch.step = 'spawning-process'
    const pid = await startGame(request)
    if (launch.isCancelled) await endGame(pid)
    // The launch is over only when the game is among those that run, so that there is no moment without either.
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
    /** The clients that run. */
    gameProcesses,
    count: computed(() => gameProcesses.value.length),
    /** Whether an instance runs as a server. */
    isServing: (path: string) => listGames('server', path).length > 0,
    /** Whether the server of an instance was asked to end, and still saves its worlds. */
    isStopping: (path: string) => listGames('server', path).some(({ isEnding }) => isEnding),
    /** Whether a client of any instance runs. */
    isAnyPlayed: computed(() => processes.value.some(({ side }) => side === 'client')),
    /** Whether every client that runs shows its window. */
    windowReady: computed(() => gameProcesses.value.every(({ ready }) => ready)),
    /** Whether any instance is being launched. */
    launching: computed(launches.hasAny),
    /** What the launch of the selected instance is at; empty when there is none. */
    launchingStatus: computed(() => launches.getStep(key.value)),
    /** Why the last launch failed. */
    error,
    /** Cancels the launch of the selected instance. A game that starts in spite of it is ended. */
    abort: () => launches.cancel(key.value),
    skipAuthLib: () => launches.skip(key.value, 'preparing-authlib'),
    skipRefresh: () => launches.skip(key.value, 'refreshing-user'),
    skipPermission: () => launches.skip(key.value, 'checking-permission'),
  }
}
