/*
 * Checks the launch request that is built from an instance, the global settings and the overrides.
 * A shared helper fills in the defaults, so a test names just the values it is about. The tests go
 * from the precedence of settings through memory, where the launcher's amounts meet Java's own
 * arguments, to the authentication agent and the errors that stop a launch early.
 */
import { expect, test } from 'vitest'
import type { UserProfile } from '../accounts/UserProfile.ts'
import { createTemplate, type Instance } from '../instances/Instance.ts'
import { Settings } from '../state/Settings.ts'
import { generateLaunchOptionsWithGlobal, type LaunchOptions } from './generateLaunchOptions.ts'

function generate(instance: Partial<Instance>, options: Partial<LaunchOptions> = {}, authority = 'x://microsoft', version = '1.20.1') {
  // Later spreads win, so a test can replace the template's values and the options below, even
  // with undefined.
  return generateLaunchOptionsWithGlobal({ ...createTemplate(), path: '/a', ...instance }, { authority } as UserProfile, version, {
    ...new Settings(),
    token: 'token',
    operationId: 'operation',
    javaPath: '/java',
    modCount: 0,
    totalMemory: 32 * 1024 ** 3,
    getOrInstallAuthlibInjector: async () => '/authlib.jar',
    // Hands the work back unchanged, as if the user never skipped a step.
    track: (_token, work) => work,
    ...options,
  })
}

test('an instance stands over the global settings, also with an empty value', async () => {
  // Empty strings are dropped from the global lists only: the instance's `vmOptions` keep theirs,
  // and its empty `prependCommand` hides the global one.
  const request = await generate(
    { hideLauncher: false, env: { B: '3' }, vmOptions: ['', '-a'], prependCommand: '' },
    {
      globalHideLauncher: true,
      globalShowLog: true,
      globalEnv: { A: '1', B: '2' },
      globalVmOptions: ['-b'],
      globalMcOptions: ['', '--demo'],
      globalPrependCommand: 'nice',
    },
  )
  expect(request).toMatchObject({
    version: '1.20.1',
    gameDirectory: '/a',
    side: 'client',
    java: '/java',
    hideLauncher: false,
    showLog: true,
    env: { A: '1', B: '3' },
    vmOptions: ['', '-a'],
    mcOptions: ['--demo'],
    prependCommand: '',
    server: undefined,
  })
})

test('overrides stand over everything, but do not take Java away', async () => {
  // Spreading `java: undefined` would erase the path, so the request must set `java` after the
  // overrides.
  const overrides = { version: 'other', nogui: true, java: undefined }
  expect(await generate({}, { overrides, side: 'server' })).toMatchObject({
    version: 'other',
    nogui: true,
    java: '/java',
    side: 'server',
  })
})

// Half a step is added only above 0.5: 12 / 25 = 0.48 stays at 1024, while 13 / 25 = 0.52 gives
// 1024 + 512 = 1536.
test.each([
  [0, 1024],
  [12, 1024],
  [13, 1536],
  [25, 2048],
  [38, 2560],
  [63, 3584],
  [200, 9216],
])('%i mods get %i MB', async (modCount, minMemory) => {
  // The automatic size ignores `maxMemory`, so 200 mods get 9216 despite the 4096 here.
  expect(await generate({ assignMemory: 'auto', maxMemory: 4096 }, { modCount })).toMatchObject({ minMemory })
})

test('mods never get more than half of the machine', async () => {
  const totalMemory = 8 * 1024 ** 3
  // 225 mods would get 1024 + 9 * 1024 = 10240, but half of 8 GB is 4096.
  expect(await generate({ assignMemory: 'auto' }, { modCount: 225, totalMemory })).toMatchObject({ minMemory: 4096 })
  // The limit holds for the automatic size alone; an amount set by hand may exceed half of the
  // memory.
  expect(await generate({ assignMemory: true, minMemory: 6144 }, { totalMemory })).toMatchObject({ minMemory: 6144 })
})

test('memory is only given when the user set it', async () => {
  const memory = async (...args: Parameters<typeof generate>) => {
    const { minMemory, maxMemory } = await generate(...args)
    return [minMemory, maxMemory]
  }
  // Zero is the instance's own value, so it does not fall back to the global 512, and amounts of
  // zero are then omitted.
  expect(await memory({ assignMemory: true, minMemory: 0 }, { globalMinMemory: 512, globalMaxMemory: 4096 })).toEqual([undefined, 4096])
  expect(await memory({ assignMemory: false, maxMemory: 4096 }, { globalAssignMemory: true })).toEqual([undefined, undefined])
})

test("a game's own arguments stay as they are, and amounts that Java would refuse beside any arguments are left out", async () => {
  const manual = { globalAssignMemory: true, globalMinMemory: 1024, globalMaxMemory: 2048 } as const
  const own = { assignMemory: true, minMemory: 4096, maxMemory: 6144 } as const
  // The expected values are the minimum, the maximum and the remaining arguments. With several
  // `-Xmx`, the last counts: 9G allows a minimum of 4096, while `-Xms8192m` exceeds the maximum of
  // 6144, which is left out. A global `-Xmx1G` is dropped because it is below the instance's
  // minimum of 4096, but `-Xmx6G` can stay. In the last case, the instance's minimum of 4096 is
  // above the global maximum of 2048, so no maximum is given.
  const cases: [instance: Partial<Instance>, options: Partial<LaunchOptions>, min?: number, max?: number, words?: string[]][] = [
    [{ ...own, vmOptions: ['-Xmx4G'] }, {}, 4096, 6144, ['-Xmx4G']],
    [{ ...own, vmOptions: ['-XX:MaxHeapSize=1g'] }, {}, undefined, 6144, ['-XX:MaxHeapSize=1g']],
    [{ ...own, vmOptions: ['-Xmx1G', '-Xms8192m', '-Xmx9G'] }, {}, 4096, undefined, ['-Xmx1G', '-Xms8192m', '-Xmx9G']],
    [{ assignMemory: 'auto', vmOptions: ['-Xmx2G'] }, { modCount: 63 }, undefined, undefined, ['-Xmx2G']],
    [{ assignMemory: 'auto', vmOptions: ['-Xmx2G'] }, {}, 1024, undefined, ['-Xmx2G']],
    [{}, { ...manual, globalVmOptions: ['-Xmx512m'] }, undefined, 2048, ['-Xmx512m']],
    [own, { globalVmOptions: ['-Xms1G', '-Xmx8G', '-a'] }, 4096, 6144, ['-a']],
    [{ assignMemory: true, minMemory: 4096 }, { globalVmOptions: ['-Xmx1G'] }, 4096, undefined, []],
    [{ assignMemory: true, minMemory: 4096 }, { globalVmOptions: ['-Xmx6G'] }, 4096, undefined, ['-Xmx6G']],
    [{ maxMemory: 4 }, { ...manual, globalVmOptions: ['-Xms5G'] }, 1024, 4096, []],
    [{ minMemory: 4096 }, manual, 4096, undefined, []],
  ]
  for (const [instance, options, ...expected] of cases) {
    const { minMemory, maxMemory, vmOptions } = await generate(instance, options)
    expect([minMemory, maxMemory, vmOptions]).toEqual(expected)
  }
})

test('only players of other authentication servers, and those whom no server knows, get the agent', async () => {
  const agent = async (...args: Parameters<typeof generate>) => (await generate(...args)).yggdrasilAgent
  const server = 'https://auth.example/api'
  expect(await agent({}, {}, server)).toEqual({ jar: '/authlib.jar', server })
  expect(await agent({}, {}, 'x://dev')).toEqual({ jar: '/authlib.jar', server: 'x://dev' })
  expect(await agent({}, {}, 'x://microsoft')).toBeUndefined()
  // A preview must not install anything, so it goes without the agent.
  expect(await agent({}, { dry: true }, server)).toBeUndefined()
  expect(await agent({}, { globalDisableAuthlibInjector: true }, server)).toBeUndefined()
  // A rejected step is caught, and the request is still created without the agent.
  expect(await agent({}, { track: () => Promise.reject(new Error('skipped')) }, server)).toBeUndefined()
})

test('nothing is prepared for a launch that cannot be', async () => {
  // Fails the test if it is called, which proves that both checks come before the agent is
  // prepared.
  const getOrInstallAuthlibInjector = () => expect.unreachable()
  const options = { getOrInstallAuthlibInjector, javaPath: undefined }
  // Version and Java are both missing here, so this also fixes the order: the version is checked
  // first.
  await expect(generate({}, options, 'x://dev', '')).rejects.toMatchObject({ exception: { type: 'launchNoVersionInstalled' } })
  await expect(generate({}, options, 'x://dev')).rejects.toMatchObject({
    exception: { type: 'launchNoProperJava', javaPath: '' },
  })
})
