/*
 * Checks how accounts get from sign-in to the games that the launcher starts, against servers of a
 * simulated internet. Each journey starts a world, points the launcher's proxy at it, and closes
 * it in a `finally` block, even after a failed expectation. Where a game is needed, a shell script
 * takes its place and writes its arguments to a file, from which the tests read the class path and
 * the agent's server. Files that the launcher reads at startup are written before it starts.
 */
import { execFile } from 'node:child_process'
import { readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, vi } from 'vitest'
import { createArchive } from '../support/createArchive.ts'
import { journey } from '../driver/journey.ts'
import { createScriptedGame } from '../driver/scriptedGame.ts'
import { World } from '../world/World.ts'
import { serveAuthlibInjector, serveYggdrasil } from '../world/yggdrasil.ts'

const account = { username: 'alex@mail.example', password: 'open sesame', name: 'Alex' }

journey('a player signs in at a server of another operator, and the game asks that server, with the library that it has for this', async ({ home, start }) => {
  const world = await World.start()
  try {
    const server = serveYggdrasil(world, account, 'authserver.ely.by')
    await serveAuthlibInjector(world)
    // The archive holds 4.0.43, while the version below asks for 4.0.40, so the file name in the
    // class path shows which library was used.
    world.offer('https://ely.by/minecraft/system/1.20-authlib.zip', await createArchive({ 'authlib-4.0.43.jar': 'patched' }))
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true })
    const launcher = await start({ world })
    await launcher.call('UserService', 'addYggdrasilService', 'https://authserver.ely.by/')
    const [, { authority }] = await launcher.call('UserService', 'getSupportedAuthorityMetadata')
    // Signs in with the authority as the launcher itself reports it, not with the address that was
    // added. The same value is passed to the agent later.
    const user = await launcher.call('UserService', 'login', { ...account, authority })

    const list = home.path('arguments')
    // The arguments go to a second file that is then renamed. The test polls for the final name,
    // and so never reads a half-written list.
    const { request, goOn } = await createScriptedGame(home, `echo "$@" > '${list}.new' && mv '${list}.new' '${list}'`)
    const versionFile = join(home.games, 'versions/scripted/scripted.json')
    // The library stands between two others, so that the pattern below also notices if its
    // replacement moves to another place in the class path.
    const libraries = ['org.example:first:1', 'com.mojang:authlib:4.0.40', 'org.example:last:1'].map((name) => ({ name }))
    const version = { ...JSON.parse(await readFile(versionFile, 'utf8')), clientVersion: '1.20.1', libraries }
    // The single quotes keep `${classpath}` as literal text, which the launcher replaces with the
    // real paths.
    await writeFile(versionFile, JSON.stringify({ ...version, arguments: { game: [], jvm: ['-cp', '${classpath}'] } }))
    await goOn()
    const jar = await launcher.call('AuthlibInjectorService', 'getOrInstallAuthlibInjector')
    async function play() {
      // Without this, the second call would at once read the arguments of the first game. `force`
      // covers the first call, when there is no file yet.
      await rm(list, { force: true })
      const agent = { yggdrasilAgent: { jar, server: authority }, skipAssetsCheck: true }
      await launcher.call('LaunchService', 'launch', { ...request, user, ...agent })
      // Reading fails until the script has renamed its file, and `waitFor` repeats it for up to 60
      // seconds.
      return vi.waitFor(() => readFile(list, 'utf8'), 60_000)
    }
    const text = await play()
    expect(text).toContain(`-javaagent:${jar}=${server.url}`)
    // The agent is given the server's metadata in advance, as JSON in base64.
    const [, prefetched] = /prefetched=(\S+)/.exec(text)!
    expect(JSON.parse(atob(prefetched!)).meta.serverName).toBe('Accounts of the test internet')
    const jars = /first-1\.jar:\S+\/authlib-4\.0\.43-elyby\.jar:\S+last-1\.jar/
    expect(text).toMatch(jars)
    // Forgets the requests so far, so that the check below covers only the second launch. That one
    // must use the patched library again without another download. The comparison is with the
    // exact host name, so requests to authserver.ely.by don't count.
    world.requests.length = 0
    expect(await play()).toMatch(jars)
    expect(world.requests.filter(({ url }) => url.hostname === 'ely.by')).toEqual([])

    // The launcher has to save the account on exit, as the delay for saving is not over yet.
    expect(await launcher.quit()).toBe(0)
    expect((await home.readJson('user.json')).users).toMatchObject({ [user.id]: { username: account.username } })
    const logs = join(home.data, 'logs')
    for (const name of await readdir(logs)) {
      // The keys are joined into one pattern with the password. There has to be at least one, as
      // an empty alternative would match any text.
      expect(await readFile(join(logs, name), 'utf8'), name).not.toMatch(new RegExp(`open sesame|${[...server.tokens.keys()].join('|')}`))
    }
  } finally {
    await world.close()
  }
})

journey('an account has several players, and the one who is chosen plays', async ({ home, start }) => {
  const world = await World.start()
  try {
    const { url, profiles, tokens } = serveYggdrasil(world, { ...account, otherNames: ['Steve'] })
    // The locale is fixed, because the journey looks for an English sentence.
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
    const launcher = await start({ world })
    await launcher.call('UserService', 'addYggdrasilService', url)
    await launcher.call('UserService', 'login', { ...account, authority: url })
    const page = await launcher.page()
    await page.locator('#user-avatar ::-p-text(Alex)').click()
    await page.locator('.v-menu ::-p-text(Steve)').click()
    await launcher.see('To play as Steve, sign in once more.')
    await page.locator('.v-menu input[type=password]').click()
    await page.keyboard.type(account.password)
    await page.keyboard.press('Enter')
    await page.locator('#user-avatar ::-p-text(Steve)').wait()
    // A map keeps the order of insertion, so the last value belongs to the newest token. It has to
    // be the second profile, Steve, and not Alex, who signed in first.
    expect([...tokens.values()].at(-1)).toEqual(profiles[1])

    // After the user has chosen an account, a long menu scrolls back to its top, where that account is.
    const robin = { ...account, username: 'robin@mail.example', name: 'Robin' }
    const { url: authority } = serveYggdrasil(world, robin, 'other.example')
    await launcher.call('UserService', 'addYggdrasilService', authority)
    await launcher.call('UserService', 'login', { ...robin, authority })
    // In a window this low, the menu is taller than the space for it. If it all fitted, its scroll
    // position would be 0 in any case and the check would prove nothing.
    await page.setViewport({ width: 800, height: 400 })
    await page.locator(`.v-menu ::-p-text(${robin.username})`).click()
    await page.locator('#user-avatar ::-p-text(Robin)').wait()
    await expect.poll(() => page.$eval('.v-menu .v-card', (card) => card.scrollTop)).toBe(0)
  } finally {
    await world.close()
  }
})

journey('the shortcut of a player whom no server knows starts the game, which finds the player at the launcher', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveAuthlibInjector(world)
    const skin = world.offer('https://pictures.example/skin.png', 'a picture').url
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true })
    const list = home.path('arguments')
    // Here the arguments are appended, in contrast to the first journey, so that the file collects
    // one line for each game.
    const { request, goOn } = await createScriptedGame(home, `echo "$@" >> '${list}'`)
    const instance = { name: 'One', version: 'scripted', java: request.java, runtime: { minecraft: 'scripted' } }
    await writeFile(join(request.gameDirectory, 'instance.json'), JSON.stringify(instance))
    await writeFile(join(home.data, 'instances.json'), JSON.stringify({ instances: [request.gameDirectory], selectedInstance: '' }))
    const [id, uuid] = ['x://alex@dev', '36532b5e-c442-3dbb-a24c-c7e55d0f979a']
    const profiles = { [uuid]: { id: uuid, name: 'Alex', textures: { SKIN: { url: skin } } } }
    // `selectedProfile` has to be a key of `profiles`, just as the user's id is the key under
    // which the file stores the user.
    const user = { id, username: 'Alex', authority: 'x://dev', invalidated: false, expiredAt: -1, profiles, selectedProfile: uuid }
    await writeFile(join(home.data, 'user.json'), JSON.stringify({ users: { [id]: user } }))
    await goOn()
    const args = ['launch', id, request.gameDirectory]
    const readArguments = () => readFile(list, 'utf8').catch(() => '')
    // Each command line names the main class once. After two games, splitting gives three pieces,
    // so the count is 2. Before the first game the text is empty, which gives one piece and a
    // count of 0.
    const countGames = async () => (await readArguments()).split(' Main').length - 1
    const launcher = await start({ world, args })
    await expect.poll(countGames).toBe(1)
    // A second process passes its arguments on to the launcher that is already running.
    await start({ world, args })
    await expect.poll(countGames).toBe(2)

    // Takes what follows the agent's jar up to the next space, which is the address of the server
    // for the game. With two lines in the file, this is the one from the first game.
    const [, server] = /-javaagent:\S+\.jar=(\S+)/.exec(await readArguments())!
    const program = join(import.meta.dirname, '../world/game/SessionClient.java')
    // Java compiles and runs a single source file directly, so no build step is needed. The id is
    // passed without hyphens.
    const { stdout } = await promisify(execFile)('java', [program, server!, 'Alex', uuid.replaceAll('-', '')])
    // The last line is the content offered above as the skin.
    expect(stdout.trim().split('\n')).toEqual(['Ostrel Offline Server', 'joined', 'found', 'signed', 'a picture'])
    // The launcher quits only now, as the client needs the server that it provides to the game.
    await launcher.quit()
  } finally {
    await world.close()
  }
})
