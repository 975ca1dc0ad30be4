import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const KEY = String.raw`HKEY_CURRENT_USER\SOFTWARE\Microsoft\DirectX\UserGpuPreferences`

/** What the system calls the two kinds of graphics cards. */
export enum GraphicsPreference {
  PowerSaving = 1,
  HighPerformance = 2,
}

/** @param reg the system's registry tool. The key is the user's own, so nobody has to be asked. */
const run = async (args: string[], reg = 'reg') => (await promisify(execFile)(reg, args, { windowsHide: true })).stdout

/** What is recorded for a program. Fails when nothing is. */
export const queryGPUStatus = (javaPath: string, reg?: string) => run(['QUERY', KEY, '/v', javaPath], reg)

export const addRegistryKey = (javaPath: string, preference: GraphicsPreference, reg?: string) =>
  run(['ADD', KEY, '/v', javaPath, '/t', 'REG_SZ', '/d', `GpuPreference=${preference};`, '/f'], reg)
