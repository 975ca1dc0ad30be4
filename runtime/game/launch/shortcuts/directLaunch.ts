import { randomUUID } from 'node:crypto'
import { totalmem } from 'node:os'
import { isSignInOver } from '#shared/accounts/isSignInOver'
import { InternalError } from '#shared/exceptions/AnyError'
import { getAutoOrManuallJava, getAutoSelectedJava } from '#shared/java/javaChoice'
import { generateLaunchOptionsWithGlobal } from '#shared/launch/generateLaunchOptions'
import {
  AuthlibInjectorServiceKey,
  DiagnoseServiceKey,
  InstallServiceKey,
  InstanceInstallServiceKey,
  InstanceModsServiceKey,
  InstanceServiceKey,
  JavaServiceKey,
  LaunchServiceKey,
  UserServiceKey,
  VersionServiceKey,
} from '#shared/services/keys'
import { findMatchedVersion } from '#shared/versions/loaderVersions'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { kSettings } from '../../../core/registry/keys.ts'
import { kFindService } from '../../../core/services/findService.ts'
import { unlessAborted } from '../../../core/tasks/unlessAborted.ts'
import { isSamePath } from '../../../files/isSamePath.ts'
import { findMoved } from '../../../files/movedGames.ts'

/** Timeout for refreshing the account, in ms. There is no window in which the user could skip it. */
const REFRESH_TIMEOUT = 20_000

/**
 * Error that tells the user why a shortcut could not start the game.
 * @param reason key of the texts that explain the error
 * @param account user name of the affected account, as the user may have several
 */
class DirectLaunchError extends InternalError {
  constructor(
    readonly reason: string,
    message: string,
    cause?: unknown,
    readonly account?: string,
  ) {
    super('DirectLaunchError', message, { cause })
  }
}

/**
 * Starts an instance like the launch button, but without a window.
 * @param storedPath path of the instance when the shortcut was created
 */
export async function directLaunch(app: LauncherApp, userId: string, storedPath: string): Promise<void> {
  const findService = await app.registry.get(kFindService)
  const [
    userService,
    instanceService,
    versionService,
    launchService,
    javaService,
    authlibInjectorService,
    diagnoseService,
    installService,
    instanceInstallService,
    instanceModsService,
  ] = await Promise.all([
    findService(UserServiceKey),
    findService(InstanceServiceKey),
    findService(VersionServiceKey),
    findService(LaunchServiceKey),
    findService(JavaServiceKey),
    findService(AuthlibInjectorServiceKey),
    findService(DiagnoseServiceKey),
    findService(InstallServiceKey),
    findService(InstanceInstallServiceKey),
    findService(InstanceModsServiceKey),
  ])

  const { users } = await userService.getUserState()
  const account = users[userId] ?? Object.values(users)[0]
  if (!account) throw new DirectLaunchError('shortcutWithoutAccount', `User ${userId} not found`)
  await unlessAborted(userService.refreshUser(account.id, { validate: true }), AbortSignal.timeout(REFRESH_TIMEOUT)).catch((error) => {
    if (isSignInOver(error)) {
      throw new DirectLaunchError('shortcutWithEndedSignIn', 'The sign-in of the account has ended', error, account.username)
    }
    // Without a network, the game still starts, and can be played alone.
    app.getLogger('Shortcuts').warn('The account cannot be refreshed now', error)
  })
  // A copy of the account: the user may select another of its game profiles while the game runs.
  const user = { ...account }

  const wantedPath = await findMoved(storedPath)
  const instances = Object.values((await instanceService.getSharedInstancesState()).all)
  // Users also write shortcuts by hand, so the path may be written differently.
  const instance = instances.find(({ path }) => isSamePath(path, wantedPath))
  if (!instance) throw new DirectLaunchError('shortcutWithoutInstance', 'Instance not found')
  const instancePath = instance.path

  // Users click again while no window is visible. A second game would write the same files, and servers would reject it.
  const games = (await launchService.getGameProcesses()).filter(({ side, options }) => side === 'client' && options.gameDirectory === instancePath)
  if (games.some(({ options }) => options.user?.selectedProfile === user.selectedProfile)) return

  // Refuse to start a game with an unfinished install: without its mods, it would permanently remove their blocks from its worlds.
  if (await instanceInstallService.hasOpenInstall(instancePath)) {
    throw new DirectLaunchError('shortcutWithoutFiles', 'The files of the instance are not all installed')
  }

  const { local } = await versionService.getLocalVersions()
  const header = findMatchedVersion(local, instance.version, instance.runtime)
  if (!header) throw new DirectLaunchError('shortcutWithoutVersion', 'Version not found')
  const version = await versionService.resolveLocalVersion(header.id).catch((error) => {
    throw new DirectLaunchError('shortcutWithoutVersion', 'The version cannot be read', error)
  })

  const { all: javas } = await javaService.getJavaState()
  const choice = getAutoSelectedJava(javas, instance.runtime.minecraft, instance.runtime.forge, version)
  const { java = choice.java } = await getAutoOrManuallJava(choice, (path) => javaService.resolveJava(path), instance.java)

  const settings = await app.registry.get(kSettings)
  const request = await generateLaunchOptionsWithGlobal(instance, user, header.id, {
    ...settings,
    token: '',
    operationId: randomUUID(),
    side: 'client',
    javaPath: java?.path,
    modCount: await instanceModsService.countMods(instancePath),
    totalMemory: totalmem(),
    track: (_token, work) => work,
    getOrInstallAuthlibInjector: () => authlibInjectorService.getOrInstallAuthlibInjector(),
  })
  if (!request.skipAssetsCheck) {
    const { index, assets } = await diagnoseService.diagnoseAssets(version)
    if (index || assets.length) {
      // The user can cancel this task in the list of tasks.
      await installService.installAssetsForVersion(version.id).catch((error) => {
        throw new DirectLaunchError('shortcutWithoutFiles', 'The missing assets were not installed', error)
      })
    }
  }
  await launchService.launch(request)
}
