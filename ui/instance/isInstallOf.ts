import type { RuntimeVersions } from '#shared/instances/Instance'
import type { TaskRecord } from '../shell/tasks/createTaskRecords.ts'
import type { InstanceResolvedVersion } from './useInstanceVersion.ts'

interface InstanceNeeds {
  /** Empty while no instance is selected. */
  path: string
  runtime: RuntimeVersions
  /** The installed version that the instance starts with. */
  versionId?: string
  /** That version with the Java that it asks for; empty while it is being found out. */
  version?: InstanceResolvedVersion
  /** Whether a version is being installed for the instance. */
  isInstalling: boolean
}

/** Whether a task installs something that the instance waits for. Versions are shared, so another one may have begun it. */
export function isInstallOf({ path, param }: Pick<TaskRecord, 'path' | 'param'>, instance: InstanceNeeds): boolean {
  const { runtime, versionId, version, isInstalling } = instance
  const { minecraft } = runtime
  const is = (value: unknown, ...wanted: (string | undefined)[]) => !!value && wanted.includes(value as string)
  if (!instance.path) return false
  switch (path) {
    case 'installJre':
      // Which Java a version asks for is only known once it is installed.
      return version?.id ? param.version === version.javaVersion.majorVersion : isInstalling
    case 'installVersion':
    case 'installFabric':
      return is(param.id, minecraft)
    case 'installVersion.jar':
    case 'installLibraries':
    case 'installAssets':
      return is(param.id, versionId, minecraft)
    case 'installForge':
      return is(param.id, runtime.forge, versionId, runtime.neoForged)
    case 'installLabyMod':
      return is(param.version, runtime.labyMod)
    case 'installOptifine':
      return is(param.id, runtime.optifine)
    case 'installByProfile':
      return is(param.id, versionId)
    case 'installInstance':
      return is(param.instance, instance.path)
    default:
      return false
  }
}
