/*
 * Takes a packed launcher through two updates that are served from a local release folder. The
 * first leads from 1.0.0 to 1.1.0 after two failed attempts. The second offers 1.2.0, which throws
 * as soon as it starts: one launcher is killed while installing it, and the next has to fall back
 * to 1.0.0. All steps share the release folder, the unpacked program and the home folder, so each
 * builds on the one before.
 */
import { createPackage } from '@electron/asar'
import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { cp, mkdir, readdir, readFile, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect } from 'vitest'
import type { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import { press } from '../driver/rows.ts'
import { endProcessesOf } from '../driver/startProcess.ts'
import { World } from '../world/World.ts'

const ROOT = join(import.meta.dirname, '../..')
const run = promisify(execFile)

/**
 * Changes the version in the text of the built script. Only the first match is replaced, and
 * without a match the script is written back unchanged, with no error.
 */
async function setVersion(program: string, version: string) {
  const script = join(program, 'main/main.js')
  await writeFile(script, (await readFile(script, 'utf8')).replace(/version: "[^"]+"/, `version: "${version}"`))
}

/**
 * Works on a copy of `dist`, so that the new version number does not end up in the project's own
 * build. The filter skips paths such as `dist/release` and `dist/failed`. Returns the folder that
 * receives the packed release.
 */
async function pack(home: Home, version: string) {
  const program = home.path('built', version)
  await cp(join(ROOT, 'dist'), program, { recursive: true, filter: (path) => !/dist.(release|failed)/.test(path) })
  await setVersion(program, version)
  const to = home.path('release')
  await run(process.execPath, [join(ROOT, 'scripts/pack.mjs'), '--program', program, '--version', version, '--to', to])
  return to
}

/** Offers the launcher an update whose main program is only this script. */
async function offerScript(home: Home, version: string, script: string) {
  const folder = home.path('release/updates/linux', version)
  const archive = join(folder, `app-${version}-linux.asar`)
  await mkdir(home.path('built', version, 'main'), { recursive: true })
  await writeFile(home.path('built', version, 'main/main.js'), script)
  // The archive has to be finished before its checksum is calculated from the file.
  await createPackage(home.path('built', version), archive)
  await writeFile(
    `${archive}.sha256`,
    createHash('sha256')
      .update(await readFile(archive))
      .digest('hex'),
  )
  // Written last, so that the version is announced only when its archive and checksum are in
  // place.
  const release = { tag_name: version, version, published_at: new Date(), assets: [{ name: `app-${version}-linux.asar` }] }
  await writeFile(home.path('release/updates/auto/latest-linux.json'), JSON.stringify(release))
}

/** Creates a folder for the PATH with links to all system programs except Node, which the launcher has to bring along. */
async function createSearchPath(home: Home) {
  const folder = home.path('bin')
  await mkdir(folder)
  // Compares only the start of the names, so `nodejs` is left out as well.
  const names = (await readdir('/usr/bin')).filter((name) => !/^(node|npm|npx)/.test(name))
  await Promise.all(names.map((name) => symlink(join('/usr/bin', name), join(folder, name))))
  return folder
}

journey('a new version is found, fetched and installed, and whatever goes wrong, the launcher starts', async ({ home, start }) => {
  const world = await World.start()
  try {
    const release = await pack(home, '1.1.0')
    // Serves the release folder by URL path: `/updates/auto/latest-linux.json` is read from
    // `updates/auto/latest-linux.json` in it. For a file that cannot be read, the handler gives
    // undefined instead of failing.
    world.on('updates.example', ({ url }) =>
      readFile(join(release, url.pathname)).then(
        (body) => ({ body }),
        () => undefined,
      ),
    )
    // The umlaut, the spaces and the percent sign show whether paths are quoted and encoded
    // correctly on the way through scripts and URLs.
    const place = home.path('Jürgens 100% Spiele')
    await mkdir(place)
    const [archive] = (await readdir(release)).filter((name) => name.endsWith('.tar.gz'))
    await run('tar', ['-xf', join(release, archive), '-C', place])
    // The installed launcher gets an older version number, so that it finds an update.
    await setVersion(join(place, 'ostrel-launcher/dist'), '1.0.0')
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
    const env = { PATH: await createSearchPath(home), UPDATE_BASE_URL: 'https://updates.example/updates/auto' }
    // Runs the unpacked program instead of the default command, with the same home each time, so
    // an installed update is still there at the next start.
    const begin = () => start({ world, env, command: [join(place, 'ostrel-launcher/ostrel-launcher')] })
    /** Version of the launcher that was started last, from the log. */
    const getVersion = async () => {
      const log = await readFile(join(home.data, 'logs/main.log'), 'utf8')
      return [...log.matchAll(/launcher core version is (.*)\./g)].at(-1)?.[1]
    }

    const first = await begin()
    await first.see('New version available: 1.1.0 (you have 1.0.0)')
    // The false checksum has 64 hexadecimal digits like a real SHA-256, so its form alone does not
    // give it away. Together, the disturbances account for the two failures expected below.
    world.disturb(/sha256$/, { body: '0'.repeat(64) }, 1).disturb(/gz$/, { cutAfter: 1_000_000 }, 2)
    await press(await first.page(), 'Update')
    await first.see('Update failed:')
    await press(await first.page(), 'Retry')
    await first.see('Update failed:')
    world.calm()
    await press(await first.page(), 'Retry')
    await press(await first.page(), 'Restart & Install')
    expect(await first.exited()).toBe(0)
    await expect.poll(getVersion).toBe('1.1.0')
    // The launcher that came up after the restart is not the process behind `first`, so it is
    // found by its data folder and ended before the next one begins.
    await endProcessesOf(home.data)

    await offerScript(home, '1.2.0', 'throw new Error("broken")')
    const second = await begin()
    await second.see('New version available: 1.2.0 (you have 1.1.0)')
    await press(await second.page(), 'Update')
    await second.see('Restart to install the update.')
    // Not awaited yet, as the launcher has to be killed while the call is pending. The rejection
    // is caught at once, because the call may fail when its launcher disappears.
    const install = second.call('BaseService', 'quitAndInstall').catch(() => {})
    await second.kill()
    await install

    // The killed installation must leave a program that still starts and offers the update again.
    const third = await begin()
    await press(await third.page(), 'Update')
    await press(await third.page(), 'Restart & Install')
    expect(await third.exited()).toBe(0)
    // If the new version cannot start, the launcher starts the version that the user originally unpacked.
    await expect.poll(getVersion).toBe('1.0.0')
  } finally {
    await world.close()
  }
})
