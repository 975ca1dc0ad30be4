import { runProgram } from '#host/system/runProgram'

const KEY = String.raw`HKEY_CURRENT_USER\SOFTWARE\Microsoft\DirectX\UserGpuPreferences`

/** Runs the registry tool. It needs no administrator here, as the key belongs to the user. */
async function run(...args: string[]): Promise<string> {
  const { code, output, errors } = await runProgram('reg', args)
  if (code !== 0) throw new Error(errors || `reg ended with code ${code}`)
  return output
}

/** Reads which graphics card Windows uses for a Java. Throws if no card was chosen for it. */
export const queryGPUStatus = (javaPath: string) => run('QUERY', KEY, '/v', javaPath)

/** Makes Windows use the faster graphics card for a Java. 2 stands for high performance. */
export const addRegistryKey = (javaPath: string) => run('ADD', KEY, '/v', javaPath, '/t', 'REG_SZ', '/d', 'GpuPreference=2;', '/f')
