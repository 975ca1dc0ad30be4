import type { ChildProcess } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { chmod, copyFile, mkdir, readFile, realpath, utimes, writeFile } from 'node:fs/promises'
import { createServer, type AddressInfo } from 'node:net'
import { EOL } from 'node:os'
import { dirname, join } from 'node:path'
import iconv from 'iconv-lite'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { UserProfile } from '#shared/accounts/UserProfile'
import { EMPTY_USER } from '#shared/accounts/UserProfile'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { canLinkFolders, hasFileModes, hasLinuxDesktop, hasOwnPrograms, hasShell, isWindows } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { buildGameJar, readGameReport } from '#tests/world/game/buildGame'
import { kUserTokenStorage } from '../../accounts/keys.ts'
import { kGameDataPath } from '../../core/registry/keys.ts'
import { kFindService, type FindService } from '../../core/services/findService.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { kTaskExecutor } from '../../core/tasks/keys.ts'
import { exists } from '../../files/presence.ts'
import type { MissedGame } from './GameProcesses.ts'
import { LaunchService } from './LaunchService.ts'
import { decode, guessEncodingByBuffer } from './output/encoding.ts'
import { kEncodingWorker } from './output/EncodingWorker.ts'
import { pluginLaunchPrecheck } from './pluginLaunchPrecheck.ts'
import { pluginResourcePackLink } from './pluginResourcePackLink.ts'

const TOKEN = 'eyJhbGciOi.secret.token'
const REFUSAL = 'Процесс не может получить доступ к файлу'

let root: string
let app: ReturnType<typeof createTestApp>['app']
let service: LaunchService
let logger: ReturnType<typeof createTestApp>['logger']

beforeAll(async () => {
  root = createTestFolder()
  const version = {
    id: 'game',
    mainClass: 'net.minecraft.client.main.Main',
    minecraftArguments: '--username ${auth_player_name} --accessToken ${auth_access_token}',
  }
  await mkdir(join(root, 'versions/game'), { recursive: true })
  await writeFile(join(root, 'versions/game/game.json'), JSON.stringify(version))
  await buildGameJar(join(root, 'versions/game/game.jar'))
}, 60_000)

beforeEach(start)

/** Starts the parts of the launcher that games need. */
async function start() {
  const test = createTestApp()
  Object.assign(test.app, { appDataPath: root, version: '1.0.0', serverPort: Promise.resolve(25555) })
  test.app.registry
    .register(kGameDataPath, (...parts) => join(root, ...parts))
    .register(ServiceStateManager, new ServiceStateManager(test.app))
    .register(kTaskExecutor, (task) => task.startAndWait())
    .register(kUserTokenStorage, { get: async () => TOKEN, put: async () => {}, replace: async () => {} })
    .register(kEncodingWorker, {
      decode: async (...args) => decode(...args),
      guessEncodingByBuffer: async (bytes) => guessEncodingByBuffer(bytes),
    })
  app = test.app
  logger = test.logger
  service = await test.app.registry.getOrCreate(LaunchService)
}

const user: UserProfile = {
  ...EMPTY_USER,
  id: 'me',
  username: 'me',
  authority: 'https://auth.example.com',
  selectedProfile: 'p',
  profiles: { p: { id: 'p', name: 'Alex', textures: { SKIN: { url: '' } } } },
}

const request = (acts: string[], more: Partial<LaunchRequest> = {}): LaunchRequest => ({
  operationId: 'operation',
  version: 'game',
  gameDirectory: join(root, 'instance'),
  java: 'java',
  user,
  vmOptions: [],
  mcOptions: acts.flatMap((act) => ['--act', act]),
  ...more,
})

function listen() {
  const events: string[] = []
  let output = ''
  service.on('launch-performance', ({ name, success }) => events.push(`${name}${success ? '' : ' failed'}`))
  service.on('minecraft-stdout', ({ stdout }) => (output += stdout))
  for (const name of ['minecraft-start', 'minecraft-window-ready', 'minecraft-exit']) service.on(name, () => events.push(name))
  return { events, getOutput: () => output }
}

test('a launch tells every step, runs the hooks around the game, and shows no token', async () => {
  const { events, getOutput } = listen()
  const onAfterLaunch = vi.fn()
  service.registerMiddleware({ name: 'broken', onBeforeLaunch: () => Promise.reject(new Error('no luck')) })
  service.registerMiddleware({
    name: 'hook',
    onBeforeLaunch(_request, payload, context) {
      context.seen = true
      if (payload.side === 'client') payload.options.extraMCArgs!.unshift('--from-hook')
    },
    onAfterLaunch,
  })
  const ended = once(service, 'minecraft-exit')
  const pid = await service.launch(request(['ready', 'fail:trouble', 'crash:boom'], { preExecuteCommand: 'echo done> before.txt' }))
  expect(await service.getGameProcesses()).toMatchObject([{ pid, side: 'client', ready: false }])
  expect(await service.isParked(join(root, 'instance'))).toBe(true)

  const [exit] = await ended
  expect(events).toEqual([
    ...['parse-version', 'pre-execute-command', 'get-user-token', 'broken failed', 'hook', 'spawn-minecraft-process'],
    ...['minecraft-start', 'minecraft-window-ready', 'minecraft-exit'],
  ])
  expect(exit).toMatchObject({
    pid,
    operationId: 'operation',
    code: 1,
    errorLog: 'trouble\n',
    crashReport: expect.stringContaining('boom'),
  })
  expect(exit.crashReportLocation).toMatch(/client\.txt$/)
  expect(exit.duration).toBeGreaterThan(0)
  expect(onAfterLaunch).toHaveBeenCalledWith(expect.objectContaining({ code: 1 }), expect.anything(), { seen: true })
  expect(await readFile(join(root, 'instance/before.txt'), 'utf-8')).toBe(`done${EOL}`)
  expect(await service.getProcesses()).toEqual([])

  expect(readGameReport(getOutput()).arguments.slice(0, 5)).toEqual(['--username', 'Alex', '--accessToken', '***', '--from-hook'])
  expect(JSON.stringify([logger.log.mock.calls, logger.warn.mock.calls])).not.toContain(TOKEN)
})

test('what is set for the game stands over what is set for every Java of the machine', async () => {
  vi.stubEnv('_JAVA_OPTIONS', '-Xmx64M -Duser.name=general -Duser.language=fr')
  const { getOutput } = listen()
  const ended = once(service, 'minecraft-exit')
  await service.launch(request([], { minMemory: 128, vmOptions: ['-Duser.name=own'] }))
  await ended
  vi.unstubAllEnvs()
  expect(readGameReport(getOutput()).properties).toMatchObject({ 'user.name': 'own', 'user.language': 'fr' })
})

test('no server has the launcher open a file by telling the game of a crash report', async () => {
  const ended = once(service, 'minecraft-exit')
  await service.launch(request(['print:Crash report saved to: \\\\evil.example\\share\\crash.txt']))
  const [exit] = await ended
  expect(exit.crashReportLocation).toBe(join(root, 'instance', 'crash-reports', 'crash.txt'))
})

test('what keeps a game from starting is told in terms of the page', async () => {
  const { events } = listen()
  await writeFile(join(root, 'locked'), '')
  await chmod(join(root, 'locked'), 0o644)
  // Programs on a Russian Windows write in this encoding.
  const russian = iconv.encode(REFUSAL, 'cp866')
  const cases: [more: Partial<LaunchRequest>, error: object][] = [
    [{ version: 'absent', preExecuteCommand: 'echo done> ran' }, { type: 'launchNoVersionInstalled' }],
    [{ version: '../../x' }, { type: 'launchNoVersionInstalled' }],
    [{ java: '' }, { type: 'launchNoProperJava', javaPath: '' }],
    [{ java: join(root, 'no/java') }, { type: 'launchInvalidJavaPath', javaPath: join(root, 'no/java') }],
    [{ java: join(root, 'locked') }, { type: hasFileModes ? 'launchJavaNoPermission' : 'launchInvalidJavaPath', javaPath: join(root, 'locked') }],
    [{ prependCommand: 'no-such-program --fast' }, { type: 'launchPrependCommandFailed', program: 'no-such-program' }],
    [
      { preExecuteCommand: `"${process.execPath}" -e "console.error('sorry'); process.exit(2)"` },
      { type: 'launchPreExecuteCommandFailed', error: 'Pre-launch command exited with code 2. Error: sorry\n' },
    ],
    [
      { preExecuteCommand: `"${process.execPath}" -e "process.stderr.write(Buffer.from('${russian.toString('hex')}', 'hex')); process.exitCode = 1"` },
      { type: 'launchPreExecuteCommandFailed', error: expect.stringContaining(REFUSAL) },
    ],
  ]
  for (const [more, exception] of cases) await expect(service.launch(request([], more))).rejects.toMatchObject({ exception })
  expect(await exists(join(root, 'instance/ran'))).toBe(false)
  expect(events).not.toContain('minecraft-start')
  expect(await service.getProcesses()).toEqual([])
})

test('a cancelled launch ends the command that it waits for, and starts no game', async () => {
  const { events } = listen()
  const wait = `"${process.execPath}" -e "setTimeout(() => {}, 60_000)"`
  const launch = service.launch(request([], { preExecuteCommand: `echo begun> begun && ${wait} && echo late> late` }))
  const failure = expect(launch).rejects.toThrow()
  await expect.poll(() => exists(join(root, 'instance/begun'))).toBe(true)
  expect(service.isStarting(join(root, 'instance'))).toBe(true)
  await service.cancel('operation')
  await failure
  expect(service.isStarting(join(root, 'instance'))).toBe(false)
  expect(await exists(join(root, 'instance/late'))).toBe(false)
  expect(events).toEqual(['parse-version', 'pre-execute-command failed'])
})

test('a launch that fails tells neither pages nor logs who the player is', async () => {
  const secrets = { user: { ...user, username: 'alex@mail.example' }, env: { WEBHOOK: TOKEN } }
  const absent = await service.launch(request([], { ...secrets, version: 'absent' })).catch((error) => error)
  expect(absent.exception).toEqual({ type: 'launchNoVersionInstalled', options: { version: 'absent' } })

  service.registerMiddleware({
    name: 'no free file',
    onBeforeLaunch(_request, { options }) {
      options.spawn = (_program, spawnargs) => {
        const child = new EventEmitter()
        process.nextTick(() => child.emit('error', Object.assign(new Error('spawn EMFILE'), { code: 'EMFILE', spawnargs })))
        return child as ChildProcess
      }
    },
  })
  const failure = await service.launch(request([], secrets)).catch((error) => error)
  expect(failure).toMatchObject({ name: 'LaunchSpawnProcessError', message: 'spawn EMFILE', cause: { code: 'EMFILE' } })
  expect(JSON.stringify([failure, logger.log.mock.calls, logger.warn.mock.calls])).not.toMatch(/secret|mail\.example|Alex/)
})

test('the hooks of the launcher run in their order, and a game starts although their services are missing', async () => {
  const instances = { instances: [{ path: join(root, 'old') }], subscribe: vi.fn() }
  const findService = async (key: string) => {
    if (key === 'InstanceService') return { getSharedInstancesState: async () => instances }
    throw new Error(`No ${key}`)
  }
  app.registry.register(kFindService, findService as FindService)
  await Promise.all([pluginLaunchPrecheck(app), pluginResourcePackLink(app)])
  instances.subscribe.mock.calls[0][1]({ path: join(root, 'instance') })

  const { events } = listen()
  const ended = once(service, 'minecraft-exit')
  await service.launch(request([]))
  await ended
  expect(events.slice(2, 9)).toEqual([
    ...['java-validation failed', 'check-assets failed', 'check-natives', 'dead-links', 'expose-server', 'link-assets', 'resources-link failed'],
  ])
  for (const name of canLinkFolders ? ['old', 'instance'] : [])
    expect(await realpath(join(root, name, 'versions'))).toBe(join(await realpath(root), 'versions'))
})

test('a running game can be ended', async () => {
  const ended = once(service, 'minecraft-exit')
  await service.kill(await service.launch(request(['hang'])))
  const [exit] = await ended
  if (hasOwnPrograms) expect(exit).toMatchObject({ signal: 'SIGTERM' })
  expect(await service.getProcesses()).toEqual([])
})

test.runIf(hasShell)('a game that outlives its launcher is known to the next one', async () => {
  const pid = await service.launch(request(['hang']))
  const file = join(root, 'running-games.json')
  await vi.waitFor(async () => expect(await readFile(file, 'utf8')).toContain(`${pid}`))
  const [game] = JSON.parse(await readFile(file, 'utf8'))
  const gameDirectory = join(root, 'ended')
  const log = join(gameDirectory, 'logs/latest.log')
  await mkdir(dirname(log), { recursive: true })
  await writeFile(log, 'Stopping!')
  await utimes(log, 5000, 5000)
  const ended = { ...game, pid: 2 ** 30, gameDirectory, startTime: 4_000_000 }
  // On Linux, the start time that the system tells of a process shifts when the clock is set.
  const running = hasLinuxDesktop ? { ...game, startTime: game.startTime - 3_600_000 } : game
  await writeFile(file, JSON.stringify([ended, running]))

  await start()
  const ends: MissedGame[] = []
  await service.followEnds(async (end) => void ends.push(end))
  expect(ends).toEqual([{ gameDirectory, side: 'client', startTime: 4_000_000, duration: 1_000_000 }])
  await vi.waitFor(async () => expect(JSON.parse(await readFile(file, 'utf8'))).toMatchObject([{ pid }]))
  expect(await service.getGameProcesses()).toMatchObject([{ pid, side: 'client', ready: true, options: { user } }])
  const end = once(service, 'minecraft-exit')
  await service.kill(pid)
  expect((await end)[0]).toMatchObject({ pid, code: 0 })
  expect(await service.getProcesses()).toEqual([])
})

test.runIf(hasShell)('a game that hangs is ended by force with what was put in front of it, and runs until then', async () => {
  const wrapper = join(root, 'wrapper')
  await writeFile(wrapper, `#!/bin/sh\ntrap '' TERM\n"$@" &\necho $! > '${wrapper}.pid'\nwait\n`, { mode: 0o755 })
  const ended = once(service, 'minecraft-exit')
  const pid = await service.launch(request(['hang'], { prependCommand: wrapper }))
  const game = await vi.waitFor(async () => Number(await readFile(`${wrapper}.pid`, 'utf8')) || Promise.reject(new Error('not yet')))
  await service.kill(pid)
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(await service.getProcesses()).toEqual([pid])
  await service.kill(pid)
  await ended
  await vi.waitFor(() => expect(() => process.kill(game, 0)).toThrow('ESRCH'))
})

async function installServer(...acts: string[]) {
  const game = acts.flatMap((act) => ['--act', act])
  const profile = { id: 'game', mainClass: 'net.minecraft.client.main.Main', arguments: { game } }
  await writeFile(join(root, 'versions/game/server.json'), JSON.stringify(profile))
  const jar = join(root, 'libraries/net/minecraft/server/game/server-game-bundled.jar')
  await mkdir(dirname(jar), { recursive: true })
  await copyFile(join(root, 'versions/game/game.jar'), jar)
  await mkdir(join(root, 'server instance/server'), { recursive: true })
}

test('a server starts without the options for the game, and is asked to stop', async () => {
  await installServer('print: Preparing level ')
  const options = request(['exit:3'], { side: 'server', gameDirectory: join(root, 'server instance'), vmOptions: ['-Dacts=serve|touch:stopped'] })

  const other = createServer().listen(0)
  await once(other, 'listening')
  const properties = join(root, 'server instance/server/server.properties')
  await writeFile(properties, `server-port=${(other.address() as AddressInfo).port}\n`)
  await expect(service.launch(options)).rejects.toMatchObject({ name: 'PortTakenError' })
  other.close()

  const ready = once(service, 'minecraft-window-ready')
  const ended = once(service, 'minecraft-exit')
  const pid = await service.launch(options)
  await ready
  await service.kill(pid)
  expect((await ended)[0]).toMatchObject({ code: 0 })
  expect(await exists(join(root, 'server instance/server/stopped'))).toBe(true)
})

test.runIf(isWindows)('a server that is still starting is not ended by force, but stops once it is up', async () => {
  await installServer()
  const ended = once(service, 'minecraft-exit')
  const options = request([], { side: 'server', gameDirectory: join(root, 'server instance'), vmOptions: ['-Dacts=wait:1000|serve|touch:saved'] })
  await service.kill(await service.launch(options))
  await ended
  expect(await exists(join(root, 'server instance/server/saved'))).toBe(true)
})

test('a server that gives up before it has a world has failed, whatever it says of itself', async () => {
  await installServer('print:Failed to load datapacks')
  const ended = once(service, 'minecraft-exit')
  await service.launch(request([], { side: 'server', gameDirectory: join(root, 'server instance') }))
  expect((await ended)[0]).toMatchObject({ code: 1, lastOutput: expect.stringContaining('Failed to load datapacks\n') })
})

test('the command line can be seen without a launch', async () => {
  const agent = { jar: '/agent.jar', server: 'x://dev' }
  const words = await service.generateArguments(
    request([], {
      yggdrasilAgent: agent,
      vmOptions: ['', '-Dx'],
      minMemory: 1e9,
      server: { host: 'example.com', port: 25565 },
      user: undefined,
    }),
  )
  expect(words).toEqual(
    expect.arrayContaining([
      '-javaagent:/agent.jar=http://localhost:25555/yggdrasil',
      '-Dauthlibinjector.debug',
      '***',
      'Steve',
      'example.com:25565',
      '--demo',
    ]),
  )
  expect(words).not.toContain('')
  expect(words).not.toContain('-Xms1000000000M')
})
