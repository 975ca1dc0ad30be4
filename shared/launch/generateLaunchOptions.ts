import { AUTHORITY_DEV } from '../accounts/authorities.ts'
import type { UserProfile } from '../accounts/UserProfile.ts'
import { LaunchException } from '../exceptions/Exception.ts'
import type { Instance } from '../instances/Instance.ts'
import type { GlobalLaunchSettings } from '../schemas/setting.ts'
import { isHttpUrl } from '../util/isHttpUrl.ts'
import type { LaunchRequest, LaunchSide, YggdrasilAgent } from './LaunchRequest.ts'
import { toMegabytes } from './toMegabytes.ts'

export interface LaunchOptions extends GlobalLaunchSettings {
  /** Names the launch to `track`. */
  token: string
  operationId: string
  side?: LaunchSide
  /** These stand over everything that is computed. */
  overrides?: Partial<LaunchRequest>
  /** Only look at the request: nothing is installed for it. */
  dry?: boolean
  javaPath?: string
  /** How many mods the instance has; the automatic memory size depends on it. */
  modCount: number
  /** How much the machine has, in bytes. */
  totalMemory: number
  /** Gives the path of the library that lets the game ask other authentication servers. */
  getOrInstallAuthlibInjector(): Promise<string>
  /** Lets the caller show a step of the launch, or let the user skip it. */
  track<Result>(token: string, work: Promise<Result>, step: string, operationId: string): Promise<Result>
}

/**
 * Says how to start an instance. Whatever it does not set itself, even to an empty value, follows the global settings.
 */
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
    // An override without a value does not take the chosen one away.
    java,
  }
}

/** Java's arguments for the least and the most memory that it takes. */
const MINIMUM = /^-(?:Xms|XX:InitialHeapSize=)(\d+)([kmgt]?)$/i
const MAXIMUM = /^-(?:Xmx|XX:MaxHeapSize=)(\d+)([kmgt]?)$/i

/** In megabytes. */
const UNITS: Record<string, number> = { '': 1 / 1024 ** 2, k: 1 / 1024, m: 1, g: 1024, t: 1024 ** 2 }

/** The minimum or the maximum among the arguments, in megabytes; NaN without one. Of several, Java takes the last. */
function findAmount(words: string[], kind: RegExp): number {
  const [, number, unit = ''] = words.map((word) => kind.exec(word)).findLast(Boolean) ?? []
  return Number(number) * UNITS[unit.toLowerCase()]!
}

type Memory = Pick<LaunchRequest, 'minMemory' | 'maxMemory' | 'vmOptions'>

/**
 * Arguments follow the amounts on the command line, so Java takes the arguments. Those of the game itself are never changed; those
 * for all games give way to amounts that the game has of its own.
 */
function getMemory(instance: Instance, options: LaunchOptions): Memory {
  const vmOptions = instance.vmOptions ?? options.globalVmOptions.filter(Boolean)
  const assignMemory = instance.assignMemory ?? options.globalAssignMemory
  if (!assignMemory) return { vmOptions }
  if (assignMemory === 'auto') return omitRefused(getAutomaticMemory(options), 0, vmOptions)

  const min = toMegabytes(instance.minMemory ?? options.globalMinMemory)
  const globalMax = toMegabytes(options.globalMaxMemory)
  // A game whose own minimum is above the maximum of all games has no maximum.
  const max = toMegabytes(instance.maxMemory ?? (instance.minMemory && min > globalMax ? 0 : globalMax))
  if (instance.vmOptions) return omitRefused(min, max, vmOptions)
  const isOverruled = (word: string) =>
    (instance.minMemory && (MINIMUM.test(word) || findAmount([word], MAXIMUM) < min)) ||
    (instance.maxMemory && (MAXIMUM.test(word) || findAmount([word], MINIMUM) > max))
  const others = vmOptions.filter((word) => !isOverruled(word))
  return omitRefused(min, max, others)
}

/** Java refuses to start when its minimum is above its maximum, so an amount that contradicts the arguments is left out. */
function omitRefused(min: number, max: number, vmOptions: string[]): Memory {
  return {
    minMemory: min <= 0 || min > findAmount(vmOptions, MAXIMUM) ? undefined : min,
    maxMemory: max <= 0 || max < findAmount(vmOptions, MINIMUM) ? undefined : max,
    vmOptions,
  }
}

/**
 * 1 GB, and another one for every 25 mods; more than half of them count as half a gigabyte. The system and its other programs keep
 * half of what the machine has: Java takes this much at once, and does not start without it.
 */
function getAutomaticMemory({ modCount, totalMemory }: LaunchOptions): number {
  const steps = modCount / 25
  const whole = Math.floor(steps)
  return Math.min(1024 + 1024 * whole + (steps - whole > 0.5 ? 512 : 0), Math.floor(totalMemory / 2 / 1024 ** 2))
}

/** The game only knows the official authentication server; an agent leads it to any other, and offline players to the launcher. */
async function getAgent(instance: Instance, user: UserProfile, options: LaunchOptions): Promise<YggdrasilAgent | undefined> {
  const server = user.authority
  const isDisabled = instance.disableAuthlibInjector ?? options.globalDisableAuthlibInjector
  const isOfficial = !isHttpUrl(server) && server !== AUTHORITY_DEV
  if (options.dry || isDisabled || isOfficial) return undefined
  try {
    const jar = await options.track(options.token, options.getOrInstallAuthlibInjector(), 'preparing-authlib', options.operationId)
    return { jar, server }
  } catch {
    // The game still starts, and says itself what is missing.
    return undefined
  }
}
