import type { RuntimeVersions } from '#shared/instances/Instance'
import type { TaskRecord } from '../shell/tasks/createTaskRecords.ts'
import type { InstanceResolvedVersion } from './useInstanceVersion.ts'

interface InstanceNeeds {
  /** Path of the selected instance. Empty while no instance is selected. */
  path: string
  runtime: RuntimeVersions
  /** Id of the installed version that the instance starts with. */
  versionId?: string
  /** The installed version that the instance starts with, and the Java that it needs. Undefined while it is being looked up. */
  version?: InstanceResolvedVersion
  isInstalling: boolean
}

/** Whether a task installs something that the instance needs. As instances share versions, the task may belong to another one. */
export function isInstallOf({ path, param }: Pick<TaskRecord, 'path' | 'param'>, instance: InstanceNeeds): boolean {
  const { runtime, versionId, version, isInstalling } = instance
  const { minecraft } = runtime
  const is = (value: unknown, ...wanted: (string | undefined)[]) => !!value && wanted.includes(value as string)
  if (!instance.path) return false
  switch (path) {
    case 'installJre':
      // The Java that a version needs is only known once the version is installed.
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
