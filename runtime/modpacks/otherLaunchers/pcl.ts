import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import splitWords from 'string-argv'
import { LEAST_MEMORY } from '#shared/launch/toMegabytes'
import type { OtherInstance } from '#shared/services/InstanceIOService'
import { parseServerAddress } from './parseServerAddress.ts'

type Options = OtherInstance['options']

/** Converts the position of PCL's memory slider to the minimum memory, in MiB. */
export function getRamFromPCLRamRange(step: number): number {
  if (step <= 12) return (3 + step) * 10
  if (step <= 25) return (3 + step + (step - 12) * 5) * 10
  if (step <= 33) return (80 + (step - 25) * 10) * 10
  return (160 + (step - 33) * 20) * 10
}

/** Converts the position of the slider to the maximum memory, in MB. */
function getMaximum(step: number): number {
  if (step <= 12) return 300 + step * 100
  if (step <= 25) return 1500 + (step - 12) * 500
  if (step <= 33) return 8000 + (step - 25) * 1000
  return 16_000 + (step - 33) * 2000
}

const RUNTIME_KEYS = {
  minecraft: 'VersionOriginal',
  forge: 'VersionForge',
  fabricLoader: 'VersionFabric',
  neoForged: 'VersionNeoForge',
  quiltLoader: 'VersionQuilt',
} as const

/** Adds PCL's settings for a version to the options, if there are any. */
export async function parsePCLInstance(versionFolder: string, options: Options): Promise<Options> {
  const text = await readFile(join(versionFolder, 'PCL/Setup.ini'), 'utf8').catch(() => undefined)
  if (text === undefined) return options
  const lines = text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line.includes(':'))
  const settings = Object.fromEntries(lines.map((line) => [line.slice(0, line.indexOf(':')).trim(), line.slice(line.indexOf(':') + 1).trim()]))

  const versions = Object.entries(RUNTIME_KEYS).map(([name, key]) => [name, options.runtime?.[name as keyof typeof RUNTIME_KEYS] || settings[key] || ''])
  const assignMemory = ({ 0: 'auto', 1: true } as const)[Number(settings.VersionRamType) as 0 | 1]
  const step = Number(settings.VersionRamCustom) || 0
  const icon = settings.Logo && !settings.Logo.includes(':') ? await readPicture(join(versionFolder, settings.Logo)) : undefined
  return {
    ...options,
    runtime: { ...options.runtime, ...Object.fromEntries(versions) },
    ...(settings.VersionRamType && { assignMemory }),
    // The position of the memory slider is only stored if the user has moved it.
    ...(settings.VersionRamType &&
      settings.VersionRamCustom && { minMemory: Math.max(LEAST_MEMORY, getRamFromPCLRamRange(step)), maxMemory: getMaximum(step) }),
    ...(icon && { icon }),
    ...(settings.VersionAdvanceJvm && { vmOptions: splitWords(settings.VersionAdvanceJvm) }),
    ...(settings.VersionAdvanceGame && { mcOptions: splitWords(settings.VersionAdvanceGame) }),
    ...(settings.VersionAdvanceRun && { preExecuteCommand: getCommand(settings.VersionAdvanceRun) }),
    ...(settings.VersionServerEnter && { server: parseServerAddress(settings.VersionServerEnter) }),
  }
}

/** Replaces PCL's variables for the game's folder, in which the command runs. */
const getCommand = (command: string) => command.replaceAll(/\{(verpath|verindie)\}/g, '.')

async function readPicture(path: string): Promise<string | undefined> {
  const content = await readFile(path).catch(() => undefined)
  return content && `data:image/png;base64,${content.toString('base64')}`
}
