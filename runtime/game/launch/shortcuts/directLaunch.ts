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
import { unlessAborted } from '../../../accounts/unlessAborted.ts'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { kSettings } from '../../../core/registry/keys.ts'
import { kFindService } from '../../../core/services/findService.ts'
import { isSamePath } from '../../../files/isSamePath.ts'
import { findMoved } from '../../../files/movedGames.ts'

/** How long the game waits for the renewal of the account, which has no window with a way to skip it. In milliseconds. */
const REFRESH_TIMEOUT = 20_000

/**
 * @param reason names the texts with which a page explains it
 * @param account whom they are about: there may be others who could play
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
 * Starts an instance as the launch button does, without anybody touching a window.
 * @param storedPath where the instance was when the shortcut was made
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
    // Without a network the game starts, too, and can be played alone.
    app.getLogger('Shortcuts').warn('The account cannot be refreshed now', error)
  })
  // While the game runs, another player of the account may be chosen.
  const user = { ...account }

  const wantedPath = await findMoved(storedPath)
  const instances = Object.values((await instanceService.getSharedInstancesState()).all)
  // Players write shortcuts, too.
  const instance = instances.find(({ path }) => isSamePath(path, wantedPath))
  if (!instance) throw new DirectLaunchError('shortcutWithoutInstance', 'Instance not found')
  const instancePath = instance.path

  // Who sees no window yet clicks again. Two games would write the same files, and servers let only one of them in.
  const games = (await launchService.getGameProcesses()).filter(({ side, options }) => side === 'client' && options.gameDirectory === instancePath)
  if (games.some(({ options }) => options.user?.selectedProfile === user.selectedProfile)) return

  // Without its mods, the game would take their blocks out of the worlds for good.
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
      // The player can cancel this among the tasks.
      await installService.installAssetsForVersion(version.id).catch((error) => {
        throw new DirectLaunchError('shortcutWithoutFiles', 'The missing assets were not installed', error)
      })
    }
  }
  await launchService.launch(request)
}
