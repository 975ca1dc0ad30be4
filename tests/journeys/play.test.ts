/*
 * Installs versions of the game from a local world, launches them and compares what the games
 * report about themselves with what the launcher should have passed on. One journey follows a
 * single game from installation to a restart by shortcut, and the other runs four kinds of version
 * through the same steps. Both listen to the launcher's events in its page, which has to begin
 * before a launch, as earlier events are not collected. The report is read from the output of the
 * game, which arrives in pieces and is joined first.
 */
import { readFile, rm, writeFile } from 'node:fs/promises'
import { basename, delimiter, join, relative } from 'node:path'
import { expect, vi } from 'vitest'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { isWindows } from '../support/conditions.ts'
import { findProgram } from '../support/findProgram.ts'
import { readGameReport } from '../world/game/buildGame.ts'
import { serveJavaRuntimes } from '../world/javaRuntimes.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

/**
 * These names serve both as subscriptions in the page and as keys of the collected events.
 */
const EVENTS = ['minecraft-start', 'minecraft-stdout', 'minecraft-window-ready', 'minecraft-exit']

const PROFILE = { id: 'b50ad385829d3141a2167e7d7539ba7f', name: 'Alex', textures: { SKIN: { url: '' } } }
/**
 * The first journey stores this user in a file for the launcher to load, and the second passes it
 * directly to the launch. The selected profile supplies the name and the id that the game
 * receives.
 */
const PLAYER = {
  id: 'x://alex@dev',
  username: 'Alex',
  authority: 'x://dev',
  invalidated: false,
  expiredAt: -1,
  profiles: { [PROFILE.id]: PROFILE },
  selectedProfile: PROFILE.id,
}

/** Script that runs a command and appends its output to a file. */
const RECORDER = `const [file, program, ...args] = process.argv.slice(2)
require('fs').appendFileSync(file, require('child_process').execFileSync(program, args))`

/** The path of a folder as the game receives it. On Windows it is relative, as Java could misread an umlaut in the full path. */
const tell = (path: string, gameDirectory: string) => (isWindows ? relative(gameDirectory, path) || '.' : path)

/** Collects the events about games that pages receive from now on, by the name of the event. */
async function followGames(launcher: Launcher) {
  const page = await launcher.page()
  // Every event gets its list at once, so an event that never came reads as an empty list. The
  // object is returned while still empty and fills up as the games run.
  const heard: Record<string, any[]> = Object.fromEntries(EVENTS.map((name) => [name, []]))
  // The function has to be exposed before the listeners are added, since they call it from inside
  // the page.
  await page.exposeFunction('hearOfGame', (name: string, detail: object) => void heard[name]!.push(detail))
  await page.evaluate((names) => {
    const games = (window as any).serviceChannels.open('LaunchService')
    for (const name of names) games.on(name, (detail: object) => (window as any).hearOfGame(name, detail))
  }, EVENTS)
  return heard
}

async function install(launcher: Launcher, world: World) {
  // The world has to offer the versions before the launcher asks for them. The dependencies come
  // last, as they are looked up by the id of an installed version.
  const { versions } = await serveMinecraft(world)
  const version = versions.find(({ id }) => id === '1.20.1')
  await launcher.call('InstallService', 'installMinecraft', version)
  await launcher.call('InstallService', 'installDependencies', '1.20.1')
}

journey('an empty folder becomes a running game, which a shortcut starts again', async ({ home, start }) => {
  const world = await World.start()
  try {
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await start({ world })
    const path = await launcher.call('InstanceService', 'createInstance', { name: 'First', runtime: { minecraft: '1.20.1' } })
    await install(launcher, world)
    await serveJavaRuntimes(world)
    const java = await launcher.call('JavaService', 'installJava', { component: 'java-runtime-gamma', majorVersion: 17 })

    const heard = await followGames(launcher)
    // The launch names no user, which is why the game is expected to get --demo. The acts make the
    // game report that it is ready, print a word and exit with 3, and each of them is checked
    // below.
    const pid = await launcher.call('LaunchService', 'launch', {
      version: '1.20.1',
      gameDirectory: path,
      java: java.path,
      mcOptions: ['--act', 'ready', '--act', 'print:Hello', '--act', 'exit:3'],
    })
    // The exit is the last thing to happen, so the start and the window can be checked afterwards
    // without waiting.
    await vi.waitFor(() => expect(heard['minecraft-exit']).toHaveLength(1), 60_000)
    expect(heard['minecraft-start']).toMatchObject([{ pid, gameDirectory: path, minecraft: '1.20.1' }])
    expect(heard['minecraft-window-ready']).toMatchObject([{ pid }])
    expect(heard['minecraft-exit']).toMatchObject([{ pid, code: 3, crashReport: '' }])

    const output = heard['minecraft-stdout']!.map(({ stdout }) => stdout).join('')
    expect(output).toContain('Hello')
    const report = readGameReport(output)
    expect(report.nativeLibrary).toBe('loaded')
    // On Windows the path relative to itself is empty and becomes ".", so that the option still
    // has a value.
    expect(report.arguments).toEqual(expect.arrayContaining(['--gameDir', tell(path, path), '--demo']))

    const getInstance = async () => (await launcher.call('InstanceService', 'getSharedInstancesState')).all[path]
    // The playtime may be saved a little after the exit event, hence the poll. The date is checked
    // only once the playtime is there.
    await expect.poll(async () => (await getInstance()).playtime).toBeGreaterThan(0)
    expect((await getInstance()).lastPlayedDate).toBeGreaterThan(Date.now() - 60_000)

    // Script that starts the game for the launcher, and saves the game's output.
    const [recorder, record] = [home.path('record.cjs'), home.path('output.txt')]
    await writeFile(recorder, RECORDER)
    // The launcher puts this in front of its own command, so the script receives the record file
    // first, then the Java program and its arguments.
    await launcher.call('InstanceService', 'editInstance', { instancePath: path, prependCommand: `"${process.execPath}" "${recorder}" "${record}"` })
    await launcher.quit()
    // The user is written between two runs of the launcher, so that the next start finds it.
    await writeFile(join(home.data, 'user.json'), JSON.stringify({ users: { [PLAYER.id]: PLAYER } }))
    const shortcut = { world, args: ['launch', PLAYER.id, path] }
    const running = await start(shortcut)
    // The script writes only after the game has ended, as execFileSync returns the output at that
    // point. Until then the file is missing, and the read throws and is tried again.
    const again = await vi.waitFor(async () => readGameReport(await readFile(record, 'utf8')), 60_000)
    expect(again.arguments).toEqual(expect.arrayContaining(['--username', 'Alex', '--gameDir', tell(path, path)]))
    expect(again.arguments).not.toContain('--demo')
    // The shortcut names no Java, so the launcher has to find one of version 17 by itself.
    expect(again.properties['java.version']).toMatch(/^17\./)

    // If the launcher is already running, it starts one game for the shortcut.
    const later = await followGames(running)
    // The second process ends with 0, while the first one keeps running and starts the game.
    expect(await (await start(shortcut)).exited()).toBe(0)
    // The script appends to the file, so two matches mean one game for each use of the shortcut.
    // The listener was added after the first of them, and must have heard only one start.
    await expect.poll(async () => (await readFile(record, 'utf8')).match(/^Stand-in game/gm)).toHaveLength(2)
    expect(later['minecraft-start']).toHaveLength(1)
  } finally {
    await world.close()
  }
})

journey('versions of every form start with exactly the arguments that they ask for', async ({ home, start }) => {
  const world = await World.start()
  try {
    const { versions } = await serveMinecraft(world)
    await serveModLoaders(world)
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await start({ world })
    for (const version of versions) await launcher.call('InstallService', 'installMinecraft', version)
    // Fabric builds on 1.20.1, which the loop above has installed. The id that comes back is used
    // to launch it and to check its arguments.
    const fabric = await launcher.call('InstallService', 'installFabric', { minecraft: '1.20.1', loader: LOADER_VERSIONS.fabric })

    const java = findProgram('java')
    const gameDirectory = home.path('instance')
    const heard = await followGames(launcher)
    // Installs what a version needs, launches it and returns the report of the game. It may run
    // several times, one after the other: the events of all games collect in the same lists, and
    // the process id picks out those of this launch.
    async function play(version: string) {
      await launcher.call('InstallService', 'installDependencies', version)
      // The launch downloads a deleted library again.
      const library = join(home.games, 'libraries/org/standin/core')
      // Without the force option this fails if the folder is missing, so it also shows that the
      // installation had put the library there.
      await rm(library, { recursive: true })
      const pid = await launcher.call('LaunchService', 'launch', { version, gameDirectory, java, user: PLAYER, vmOptions: [] })
      // Only a matching process id together with code 0 ends the wait, so a game that crashed
      // leads to a timeout.
      await vi.waitFor(() => expect(heard['minecraft-exit']).toContainEqual(expect.objectContaining({ pid, code: 0 })), 60_000)
      const output = heard['minecraft-stdout']!.filter((text) => text.pid === pid).map(({ stdout }) => stdout)
      return readGameReport(output.join(''))
    }

    const assets = join(home.games, 'assets')
    const toldAssets = tell(assets, gameDirectory)
    // The user has no token and the digest depends on the files served, so only the form is
    // checked: 32 and 40 hexadecimal digits.
    const token = expect.stringMatching(/^[\da-f]{32}$/)
    const digest = expect.stringMatching(/^[\da-f]{40}$/)
    const folders = ['--gameDir', tell(gameDirectory, gameDirectory), '--assetsDir']
    // The arguments of a modern version, which Fabric shares except for the id. The two
    // placeholders are in single quotes, so they are no templates here: the game is expected to
    // receive them literally.
    const getToday = (id: string) => [
      ...['--username', 'Alex', '--version', id, ...folders, toldAssets, '--assetIndex', digest, '--uuid', PROFILE.id],
      ...['--accessToken', token, '--clientId', '${clientid}', '--xuid', '${auth_xuid}', '--userType', 'msa', '--versionType', 'release'],
    ]
    const main = 'net.minecraft.client.main.Main'
    const natives = `window-2.0-natives-${process.platform === 'win32' ? 'windows' : 'linux'}`
    // The words are compared with their order and number, so an extra argument fails as well. The
    // oldest version takes the name and the token without options in front, and its assets from a
    // folder of their own.
    const cases = [
      { id: '1.20.1', main, words: getToday('1.20.1'), libraries: ['core-2.0', natives] },
      {
        id: '1.12.2',
        main,
        words: [
          ...['--username', 'Alex', '--version', '1.12.2', ...folders, toldAssets, '--assetIndex', digest, '--uuid', PROFILE.id],
          ...['--accessToken', token, '--userType', 'msa', '--versionType', 'release'],
        ],
        libraries: ['core-1.1'],
      },
      {
        id: '1.5.2',
        main: 'net.minecraft.launchwrapper.Launch',
        words: ['Alex', token, ...folders, join(toldAssets, 'virtual/pre-1.6')],
        libraries: ['core-1.0'],
      },
      {
        id: fabric,
        main: 'net.fabricmc.loader.impl.launch.knot.KnotClient',
        words: getToday(fabric),
        libraries: ['core-2.0', natives, 'fabric-loader-0.15.11', 'intermediary-1.20.1'],
      },
    ]
    for (const { id, main, words, libraries } of cases) {
      const { arguments: received, properties, nativeLibrary } = await play(id)
      expect(received, id).toEqual(words)
      // Java keeps the main class and the arguments in this property, separated by spaces, so the
      // first word is the class.
      expect(properties['sun.java.command'].split(' ')[0]).toBe(main)
      const jars = properties['java.class.path'].split(delimiter).map((path) => basename(path, '.jar'))
      // The jar of the game itself comes after all libraries. Fabric has none of its own and uses
      // the one of 1.20.1, from which it inherits.
      expect(jars).toEqual([...libraries, id === fabric ? '1.20.1' : id])
      expect(nativeLibrary, id).toBe('loaded')
    }
    // The launch of 1.5.2 above was pointed to this folder, where a sound has to lie under its
    // readable path.
    expect(await readFile(join(assets, 'virtual/pre-1.6/sound/step/grass1.ogg'), 'utf8')).toBe('a step on grass')
  } finally {
    await world.close()
  }
})
