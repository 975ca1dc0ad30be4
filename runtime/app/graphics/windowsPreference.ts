import { runProgram } from '#host/system/runProgram'

const KEY = String.raw`HKEY_CURRENT_USER\SOFTWARE\Microsoft\DirectX\UserGpuPreferences`

/** What the system calls the two kinds of graphics cards. */
export enum GraphicsPreference {
  PowerSaving = 1,
  HighPerformance = 2,
}

/** @param reg the system's registry tool. The key is the user's own, so nobody has to be asked. */
async function run(args: string[], reg = 'reg'): Promise<string> {
  const { code, output, errors } = await runProgram(reg, args)
  if (code !== 0) throw new Error(errors || `${reg} ended with code ${code}`)
  return output
}

/** What is recorded for a program. Fails when nothing is. */
export const queryGPUStatus = (javaPath: string, reg?: string) => run(['QUERY', KEY, '/v', javaPath], reg)

export const addRegistryKey = (javaPath: string, preference: GraphicsPreference, reg?: string) =>
  run(['ADD', KEY, '/v', javaPath, '/t', 'REG_SZ', '/d', `GpuPreference=${preference};`, '/f'], reg)
