import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { getAutoOrManuallJava, getAutoSelectedJava } from '#shared/java/javaChoice'
import { generateLaunchOptionsWithGlobal } from '#shared/launch/generateLaunchOptions'
import {
  AuthlibInjectorServiceKey,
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
import { readdirIfPresent } from '../../../files/presence.ts'

const DirectLaunchError = AnyError.make('DirectLaunchError')

/** Starts an instance as the launch button does, without anybody touching a window. Nothing is installed for it. */
export async function directLaunch(app: LauncherApp, userId: string, instancePath: string): Promise<void> {
  const findService = await app.registry.get(kFindService)
  const [userService, instanceService, versionService, launchService, javaService, authlibInjectorService] = await Promise.all([
    findService(UserServiceKey),
    findService(InstanceServiceKey),
    findService(VersionServiceKey),
    findService(LaunchServiceKey),
    findService(JavaServiceKey),
    findService(AuthlibInjectorServiceKey),
  ])

  const { users } = await userService.getUserState()
  const user = users[userId] ?? Object.values(users)[0]
  if (!user) throw new DirectLaunchError(`User ${userId} not found`)
  await userService.refreshUser(user.id)

  const instance = (await instanceService.getSharedInstancesState()).all[instancePath]
  if (!instance) throw new DirectLaunchError('Instance not found')

  const { minecraft, forge, neoForged, fabricLoader, optifine, quiltLoader, labyMod } = instance.runtime
  const { local } = await versionService.getLocalVersions()
  const header = findMatchedVersion(
    local,
    instance.version,
    minecraft,
    forge,
    neoForged,
    fabricLoader,
    optifine,
    quiltLoader,
    labyMod,
  )
  if (!header) throw new DirectLaunchError('Version not found')
  const version = await versionService.resolveLocalVersion(header.id)

  const { all: javas } = await javaService.getJavaState()
  const choice = getAutoSelectedJava(javas, minecraft, forge, version)
  const { java = choice.java } = await getAutoOrManuallJava(choice, (path) => javaService.resolveJava(path), instance.java)

  const settings = await app.registry.get(kSettings)
  const request = await generateLaunchOptionsWithGlobal(instance, user, header.id, {
    ...settings,
    token: '',
    operationId: randomUUID(),
    side: 'client',
    javaPath: java?.path,
    modCount: (await readdirIfPresent(join(instancePath, 'mods')).catch(() => [])).length,
    track: (_token, work) => work,
    getOrInstallAuthlibInjector: () => authlibInjectorService.getOrInstallAuthlibInjector(),
  })
  await launchService.launch(request)
}
