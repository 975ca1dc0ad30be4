import { runProgram } from '#host/system/runProgram'

const KEY = String.raw`HKEY_CURRENT_USER\SOFTWARE\Microsoft\DirectX\UserGpuPreferences`

/** Windows' values for the preferred graphics card. */
export enum GraphicsPreference {
  PowerSaving = 1,
  HighPerformance = 2,
}

/** @param reg path of the registry tool. It needs no administrator here, as the key belongs to the user */
async function run(args: string[], reg = 'reg'): Promise<string> {
  const { code, output, errors } = await runProgram(reg, args)
  if (code !== 0) throw new Error(errors || `${reg} ended with code ${code}`)
  return output
}

/** Reads which graphics card Windows uses for a Java. Throws if no card was chosen for it. */
export const queryGPUStatus = (javaPath: string, reg?: string) => run(['QUERY', KEY, '/v', javaPath], reg)

export const addRegistryKey = (javaPath: string, preference: GraphicsPreference, reg?: string) =>
  run(['ADD', KEY, '/v', javaPath, '/t', 'REG_SZ', '/d', `GpuPreference=${preference};`, '/f'], reg)
