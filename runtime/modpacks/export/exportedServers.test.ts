/*
 * Installs real server versions, exports each one to an empty folder and runs the start script
 * from there. The world that serves the game and the mod loaders is started once and shared, while
 * each case gets its own install service and target folder. A case passes if the started program
 * reports the expected brand and arguments.
 */
import { execFile } from 'node:child_process'
import { readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { isWindows } from '#tests/support/conditions'
import { createInstallService } from '#tests/support/createInstallService'
import { createTestFolder } from '#tests/support/folders'
import { readGameReport } from '#tests/world/game/buildGame'
import { serveForge } from '#tests/world/loaders/forge'
import { serveMinecraft } from '#tests/world/minecraft'
import { LOADER_VERSIONS, serveModLoaders } from '#tests/world/modLoaders'
import { World } from '#tests/world/World'
import { createServerLaunchOption } from '../../game/launch/createLaunchOptions.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { FSInstanceExporter } from './server/FSInstanceExporter.ts'

let world: World
let minecraft: Awaited<ReturnType<typeof serveMinecraft>>

beforeAll(async () => {
  world = await World.start()
  minecraft = await serveMinecraft(world)
  // Forge is served from the result of `serveMinecraft`, so the game must be served first. These
  // two do not depend on each other.
  await Promise.all([serveForge(world, minecraft), serveModLoaders(world)])
}, 120_000)
afterAll(() => world.close())

const side = 'server'
// Where the method is undefined, the game's own id is exported, otherwise the id that the
// installer returns.
test.each([
  ['the game itself', '1.20.1', undefined, {}, 'Minecraft'],
  ['Fabric', '1.20.1', 'installFabric', { minecraft: '1.20.1', loader: LOADER_VERSIONS.fabric, side }, 'Minecraft'],
  ['Forge', '1.20.1', 'installForge', { mcversion: '1.20.1', version: '47.2.0', side }, 'Made by an installer'],
  ['Forge for 1.12.2', '1.12.2', 'installForge', { mcversion: '1.12.2', version: '14.23.5.2860', side }, 'Forge for 1.12.2'],
  ['a newer Forge', '1.21.1', 'installForge', { mcversion: '1.21.1', version: '52.0.1', side }, 'Made by an installer'],
  ['NeoForge', '26.3', 'installNeoForged', { minecraft: '26.3', version: '26.3.0.12', side }, 'Made by an installer'],
] as const)('an exported server of %s runs without the launcher', async (_loader, game, method, options, brand) => {
  const { app, root, service, folder } = await createInstallService(world)
  await service.installMinecraft(
    minecraft.versions.find(({ id }) => id === game)!,
    side,
  )
  const version = method ? await (service[method] as (given: object) => Promise<string>)(options) : game
  await service.installDependencies(version, side)
  app.registry.register(LaunchService, { generateServerOptions: createServerLaunchOption } as never)

  const target = createTestFolder()
  // The shell would try to expand `${jndi:x}` itself, so this also checks the quoting in
  // `server.sh`.
  const vmOptions = ['-Dacts=chat:${jndi:x}']
  // With an empty list of files, only the program, its libraries, the scripts and the record are
  // written.
  await new FSInstanceExporter(app, root, target, async () => {}).exportInstance({ version, gameDirectory: createTestFolder(), nogui: true, vmOptions }, [])
  // Without the launcher's libraries, the server can only use its own.
  renameSync(folder.libraries, join(root, 'away'))
  const [program, ...args] = isWindows ? ['cmd', '/c', join(target, 'server.bat')] : [join(target, 'server.sh')]
  // `execFile` rejects if the script exits with an error, which fails the test.
  const { stdout } = await promisify(execFile)(program!, args, { cwd: '/' })
  expect(readGameReport(stdout)).toMatchObject({ brand, arguments: expect.arrayContaining(['nogui']) })
  // Newer versions of the game evaluate no "${…}" in log lines.
  if (game === '1.12.2') expect(stdout).toContain('<Robin> ${jndi:x}')
  // Jars in a batch file must be separated by ";", whatever system the loader was installed on.
  expect(readFileSync(join(target, 'server.bat'), 'utf8')).not.toMatch(/\.jar:/)
})
