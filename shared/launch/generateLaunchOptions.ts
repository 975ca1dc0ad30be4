import { AUTHORITY_DEV } from '../accounts/authorities.ts'
import type { UserProfile } from '../accounts/UserProfile.ts'
import { LaunchException } from '../exceptions/Exception.ts'
import type { Instance } from '../instances/Instance.ts'
import type { GlobalLaunchSettings } from '../schemas/setting.ts'
import { isHttpUrl } from '../util/isHttpUrl.ts'
import type { LaunchRequest, LaunchSide, YggdrasilAgent } from './LaunchRequest.ts'
import { toMegabytes } from './toMegabytes.ts'

export interface LaunchOptions extends GlobalLaunchSettings {
  /** Id of the launch, passed on to `track`. */
  token: string
  operationId: string
  side?: LaunchSide
  /** Values that replace the computed ones in the launch request. */
  overrides?: Partial<LaunchRequest>
  /** Whether the request is only a preview, for which nothing is installed. */
  dry?: boolean
  javaPath?: string
  /** Number of mods in the instance, from which the automatic memory size is computed. */
  modCount: number
  /** Memory of the machine, in bytes. */
  totalMemory: number
  /** Returns the path of authlib-injector, which is installed first if it is missing. */
  getOrInstallAuthlibInjector(): Promise<string>
  /** Lets the caller show a step of the launch, or let the user skip the step. */
  track<Result>(token: string, work: Promise<Result>, step: string, operationId: string): Promise<Result>
}

/** Creates the request to launch an instance. A global setting applies unless the instance has its own value, even an empty one. */
export async function generateLaunchOptionsWithGlobal(instance: Instance, user: UserProfile, version: string, options: LaunchOptions): Promise<LaunchRequest> {
  const { overrides, operationId, side = 'client' } = options
  if (!version) throw new LaunchException({ type: 'launchNoVersionInstalled' })
  const java = overrides?.java || options.javaPath
  if (!java) throw new LaunchException({ type: 'launchNoProperJava', javaPath: '' })

  return {
    operationId,
    version,
    gameDirectory: instance.path,
    user,
    hideLauncher: instance.hideLauncher ?? options.globalHideLauncher,
    env: { ...options.globalEnv, ...instance.env },
    showLog: instance.showLog ?? options.globalShowLog,
    ...getMemory(instance, options),
    skipAssetsCheck: instance.fastLaunch ?? options.globalFastLaunch,
    mcOptions: instance.mcOptions ?? options.globalMcOptions.filter(Boolean),
    yggdrasilAgent: await getAgent(instance, user, options),
    disableElyByAuthlib: instance.disableElybyAuthlib ?? options.globalDisableElyByAuthlib,
    preExecuteCommand: instance.preExecuteCommand ?? options.globalPreExecuteCommand,
    prependCommand: instance.prependCommand ?? options.globalPrependCommand,
    side,
    resolution: instance.resolution ?? options.globalResolution,
    server: instance.server ?? undefined,
    ...overrides,
    // Set after the overrides, as one of them may be `java: undefined`.
    java,
  }
}

/** Java's arguments for the initial and the maximum heap size. */
const MINIMUM = /^-(?:Xms|XX:InitialHeapSize=)(\d+)([kmgt]?)$/i
const MAXIMUM = /^-(?:Xmx|XX:MaxHeapSize=)(\d+)([kmgt]?)$/i

/** Size of each unit in Java's memory arguments, in megabytes. */
const UNITS: Record<string, number> = { '': 1 / 1024 ** 2, k: 1 / 1024, m: 1, g: 1024, t: 1024 ** 2 }

/** Finds the initial or maximum heap size among Java's arguments, in megabytes, or NaN. Java uses the last one if there are several. */
function findAmount(words: string[], kind: RegExp): number {
  const [, number, unit = ''] = words.map((word) => kind.exec(word)).findLast(Boolean) ?? []
  return Number(number) * UNITS[unit.toLowerCase()]!
}

type Memory = Pick<LaunchRequest, 'minMemory' | 'maxMemory' | 'vmOptions'>

/**
 * Decides between the launcher's memory settings and memory arguments for Java, which Java would prefer. The instance's arguments
 * are never changed. Global ones are dropped if they contradict memory settings of the instance.
 */
function getMemory(instance: Instance, options: LaunchOptions): Memory {
  const vmOptions = instance.vmOptions ?? options.globalVmOptions.filter(Boolean)
  const assignMemory = instance.assignMemory ?? options.globalAssignMemory
  if (!assignMemory) return { vmOptions }
  if (assignMemory === 'auto') return omitRefused(getAutomaticMemory(options), 0, vmOptions)

  const min = toMegabytes(instance.minMemory ?? options.globalMinMemory)
  const globalMax = toMegabytes(options.globalMaxMemory)
  // An instance whose own minimum memory is above the global maximum gets no maximum.
  const max = toMegabytes(instance.maxMemory ?? (instance.minMemory && min > globalMax ? 0 : globalMax))
  if (instance.vmOptions) return omitRefused(min, max, vmOptions)
  const isOverruled = (word: string) =>
    (instance.minMemory && (MINIMUM.test(word) || findAmount([word], MAXIMUM) < min)) ||
    (instance.maxMemory && (MAXIMUM.test(word) || findAmount([word], MINIMUM) > max))
  const others = vmOptions.filter((word) => !isOverruled(word))
  return omitRefused(min, max, others)
}

/** Omits a memory setting that contradicts the arguments for Java, which does not start if its minimum is above its maximum. */
function omitRefused(min: number, max: number, vmOptions: string[]): Memory {
  return {
    minMemory: min <= 0 || min > findAmount(vmOptions, MAXIMUM) ? undefined : min,
    maxMemory: max <= 0 || max < findAmount(vmOptions, MINIMUM) ? undefined : max,
    vmOptions,
  }
}

/**
 * Memory for the game, in megabytes: 1 GB, and 1 GB more for every 25 mods, in steps of 0.5 GB. At most half of the machine's
 * memory, as Java fails at its start if the system cannot provide the whole amount.
 */
function getAutomaticMemory({ modCount, totalMemory }: LaunchOptions): number {
  const steps = modCount / 25
  const whole = Math.floor(steps)
  return Math.min(1024 + 1024 * whole + (steps - whole > 0.5 ? 512 : 0), Math.floor(totalMemory / 2 / 1024 ** 2))
}

/** Returns authlib-injector if the account needs it: for an authentication server other than the official one, or to play offline. */
async function getAgent(instance: Instance, user: UserProfile, options: LaunchOptions): Promise<YggdrasilAgent | undefined> {
  const server = user.authority
  const isDisabled = instance.disableAuthlibInjector ?? options.globalDisableAuthlibInjector
  const isOfficial = !isHttpUrl(server) && server !== AUTHORITY_DEV
  if (options.dry || isDisabled || isOfficial) return undefined
  try {
    const jar = await options.track(options.token, options.getOrInstallAuthlibInjector(), 'preparing-authlib', options.operationId)
    return { jar, server }
  } catch {
    // Without authlib-injector, the game still starts, and shows what is missing.
    return undefined
  }
}
