/*
 * Runs the updater against an update server that exists only as a map of file contents, and
 * against real folders on the disk. The tests follow an update along its way: choosing the
 * operation, downloading and checking the archive, installing it, and finding it at the next
 * start. They also cover updates that are damaged, replaced by another build, or installed without
 * being asked for. Most start from createLauncher, whose returned parts share one app, so a file
 * added to the map later is visible to the next request.
 */
import { createPackage } from '@electron/asar'
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import { Settings } from '#shared/state/Settings'
import type { UpdateInfo } from '#shared/updates/UpdateInfo'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kSettings } from '../../core/registry/keys.ts'
import { kFindService } from '../../core/services/findService.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import type { BaseTask } from '../../core/tasks/BaseTask.ts'
import { getTemporaryPath } from '../../files/temporaryFiles.ts'
import { BaseService } from '../BaseService.ts'
import { DesktopUpdater } from './DesktopUpdater.ts'
import { ProgramFolder } from './ProgramFolder.ts'
import { kUpdater } from './LauncherAppUpdater.ts'
import { keepUpdated } from './pluginAutoUpdate.ts'
import { getUpdateAsarViaBatArgs } from './windowsUpdateScript.ts'

const BASE = 'https://updates.example/updates/auto'

/** Creates a launcher of version 1.0.0 with its own folder, and the files on the update server. */
async function createLauncher({ os = 'linux', env = 'raw', arch = 'x64', allowPrerelease = false } = {}) {
  const { app, disposers } = createTestApp()
  const files: Record<string, string | Buffer> = {}
  // Looks the file up at the time of the request, and answers 404 for what is not in the map.
  const fetch = vi.fn(async (url: string) => {
    // Keys are paths below "updates/". Release descriptions keep their "auto/" prefix, while
    // archives have none, because getArchiveUrl removes "/auto" from the base address.
    const content = files[url.replace('https://updates.example/updates/', '')]
    return new Response(content as BodyInit, { status: content === undefined ? 404 : 200 })
  })
  const path = createTestFolder()
  await mkdir(join(path, 'main'))
  // The updater copies this text into the record of an update as the build it replaces, and
  // findUpdate compares the two.
  await writeFile(join(path, 'main/.sources'), 'first build')
  const relaunch = vi.fn()
  Object.assign(app, { appDataPath: createTestFolder(), platform: { os, arch }, env, version: '1.0.0', fetch, relaunch })
  const settings = new ServiceStateManager(app).registerStatic(Object.assign(new Settings(), { allowPrerelease }), 'settings')
  app.registry.register(kSettings, settings)
  const folder = new ProgramFolder(path)
  return {
    app,
    disposers,
    settings,
    path,
    files,
    fetch,
    folder,
    relaunch,
    updater: new DesktopUpdater(app, folder, BASE),
    pending: join(app.appDataPath, 'pending_update'),
  }
}

const describeRelease = (name: string, asset: string) =>
  JSON.stringify({ tag_name: name, version: name, published_at: '', assets: [{ name: asset, browser_download_url: 'a' }] })

// An AppImage is updated by hand even though an archive exists. The arm64 row lists the archive
// without a processor suffix, since that is the name chooseOperation looks for on every processor.
// The appx row needs no archive at all, as its environment is checked first.
test.each([
  [{ os: 'linux' }, 'app-1.1.0-linux.asar', 'asar'],
  [{ os: 'linux', env: 'appimage' }, 'app-1.1.0-linux.asar', 'manual'],
  [{ os: 'osx' }, 'app-1.1.0-mac.asar', 'asar'],
  [{ os: 'windows', arch: 'arm64' }, 'app-1.1.0-win.asar', 'asar'],
  [{ os: 'windows' }, 'other', 'manual'],
  [{ os: 'windows', env: 'appx' }, 'other', 'appx'],
])('%j with %s is updated by "%s"', async (system, asset, operation) => {
  const { files, updater } = await createLauncher(system)
  // The same release is put under all three platform words, and the updater reads the one for its
  // own system.
  for (const word of ['linux', 'mac', 'win']) files[`auto/latest-${word}.json`] = describeRelease('1.1.0', asset)
  expect(await updater.checkUpdateTask().startAndWait()).toMatchObject({ name: '1.1.0', newUpdate: true, operation, files: [{ url: 'a' }] })
})

test('whoever answers in place of the update host is named', async () => {
  const { files, updater } = await createLauncher()
  const url = `${BASE}/latest-linux.json`
  await expect(updater.checkUpdateTask().startAndWait()).rejects.toMatchObject({ name: 'UpdateError', statusCode: 404, url })
  // Status 200 is not enough: the text does not begin with a brace, so it is refused before it is
  // parsed.
  files['auto/latest-linux.json'] = '<html>Welcome to our hotel</html>'
  await expect(updater.checkUpdateTask().startAndWait()).rejects.toMatchObject({ name: 'UpdateError', statusCode: 200, url })
})

// "v1.0.0" equals the running 1.0.0 once the "v" is removed, so it is not offered. 0.9.0 is
// offered because it differs, but being older it is not installed automatically. The two beta rows
// show that the prerelease setting decides what is offered, whereas isFitForAutomaticUpdate does
// not look at it.
test.each([
  ['v1.0.0', false, false, false],
  ['0.9.0', false, true, false],
  ['1.1.0', false, true, true],
  ['1.1.0-beta.1', false, false, true],
  ['1.1.0-beta.1', true, true, true],
])('a release %s (early ones allowed: %s) is new: %s, and may come by itself: %s', async (name, allowPrerelease, isNew, isFit) => {
  const { files, updater } = await createLauncher({ allowPrerelease })
  files['auto/latest-linux.json'] = describeRelease(name, `app-${name}-linux.asar`)
  const info = await updater.checkUpdateTask().startAndWait()
  expect(info.newUpdate).toBe(isNew)
  expect(updater.isFitForAutomaticUpdate(info)).toBe(isFit)
})

test('only an archive with the published digest is taken, and none is fetched twice', async () => {
  const { app, files, fetch, updater, pending } = await createLauncher({ arch: 'arm64' })
  // The folder keeps the "v" of the tag, and the file name drops it.
  const archive = 'linux/v1.1.0/app-1.1.0-linux-arm64.asar'
  await writeFile(getTemporaryPath(pending), 'what a kill has left')
  const download = () => updater.downloadUpdateTask({ name: 'v1.1.0', operation: 'asar' } as UpdateInfo).startAndWait()
  const failure = { message: 'Fail to download asar update', errors: [{ name: 'UpdateAsarError', url: `https://updates.example/updates/${archive}` }] }
  // Fails because no digest is published. In the next attempt the archive exists, but is still
  // refused for the same reason.
  await expect(download()).rejects.toMatchObject(failure)
  files[archive] = 'program'
  await expect(download()).rejects.toMatchObject(failure)
  // Now there is a digest, but not of the content "program", so the third attempt fails at the
  // comparison.
  files[`${archive}.sha256`] = createHash('sha256').update('packed program').digest('hex')
  await expect(download()).rejects.toMatchObject(failure)
  // Neither the refused download nor the leftover from the kill remains. The leftover goes in the
  // third attempt, the first to get past the digest.
  expect(await readdir(app.appDataPath)).toEqual([])
  // The gzipped copy is tried first, so the plain file with the wrong content no longer matters.
  files[`${archive}.gz`] = gzipSync('packed program')
  await download()
  expect(await readFile(pending, 'utf8')).toBe('packed program')
  fetch.mockClear()
  await download()
  // The one request is for the digest. It matches the pending file, so no archive is fetched.
  expect(fetch).toHaveBeenCalledTimes(1)
})

/** Packs an archive whose main script consists of this text. */
async function packScript(text: string) {
  // The script has to be at main/main.js, the path that findUpdate returns within the unpacked
  // folder.
  const folder = createTestFolder()
  await mkdir(join(folder, 'program/main'), { recursive: true })
  await writeFile(join(folder, 'program/main/main.js'), text)
  await createPackage(join(folder, 'program'), join(folder, 'archive'))
  return readFile(join(folder, 'archive'))
}

/**
 * Puts the archive where a download would leave it, then installs it. On Linux this moves the
 * files and calls the mocked relaunch.
 */
async function install({ updater, pending }: Awaited<ReturnType<typeof createLauncher>>, name: string) {
  await writeFile(pending, await packScript(name))
  await updater.installUpdateAndQuit({ name, operation: 'asar' } as UpdateInfo)
}

test('an installed update is what starts, until the folder has a newer program of its own', async () => {
  const launcher = await createLauncher()
  const { folder, path, relaunch } = launcher
  const readUpdate = async () => readFile((await folder.findUpdate())!, 'utf8')
  expect(await folder.findUpdate()).toBeUndefined()
  await install(launcher, '1.1.0')
  expect(relaunch).toHaveBeenCalledWith([])
  // The first call unpacks the archive, and the second finds the folder that is named after its
  // digest.
  expect([await readUpdate(), await readUpdate()]).toEqual(['1.1.0', '1.1.0'])

  // The next update was only partly copied when the machine stopped.
  await writeFile(folder.archive, 'half')
  // The record still has the digest of 1.1.0, whose folder is already unpacked, so the archive is
  // not read.
  expect(await readUpdate()).toBe('1.1.0')

  // The record says that it replaces "first build", so findUpdate now deletes the record and the
  // archive.
  await writeFile(join(path, 'main/.sources'), 'second build')
  expect(await folder.findUpdate()).toBeUndefined()
  expect(existsSync(folder.archive)).toBe(false)
})

test('an update that cannot start is put aside, and does not come again by itself', async () => {
  const launcher = await createLauncher()
  const { folder, updater } = launcher
  await install(launcher, '1.1.0')
  // Damaged before the first start, so nothing is unpacked yet and findUpdate has to compute the
  // digest.
  await writeFile(folder.archive, 'damaged')
  await expect(folder.findUpdate()).rejects.toThrow('is not the update that was installed')
  // Keeps the version in the record and sets hasFailed, on which both checks below depend.
  folder.putAside()
  expect(await folder.findUpdate()).toBeUndefined()
  const offer = (name: string) => updater.isFitForAutomaticUpdate({ name, operation: 'asar' } as UpdateInfo)
  expect([offer('1.1.0'), offer('1.2.0')]).toEqual([false, true])
})

test('the script for Windows ends this launcher alone, and holds no path that it could misread', async () => {
  const folder = createTestFolder()
  // A percent sign and an umlaut are what a batch file could misread if the paths were written
  // into it.
  const [asar, update] = ['C:\\100% Spiele\\app.asar', 'C:\\Jürgen\\pending_update']
  const { command, env } = await getUpdateAsarViaBatArgs(asar, update, folder)
  // "/v:on" turns on delayed expansion, by which the script reads variables written as !NAME!.
  expect(command).toEqual(['cmd.exe', '/v:on', '/c', 'AutoUpdate.bat'])
  expect(env).toMatchObject({ INSTALLED_ARCHIVE: asar, PENDING_UPDATE: update, LAUNCHER_PROCESS: String(process.pid) })
  // Latin-1 turns every byte into a character, so reading cannot fail on the encoding.
  const script = await readFile(join(folder, 'AutoUpdate.bat'), 'latin1')
  const names = [...script.matchAll(/!(\w+)!/g)].map(([, name]) => name)
  // The script uses exactly the variables it is given: none is undefined, and none is left over.
  expect([...new Set(names)].sort()).toEqual(Object.keys(env).sort())
})

test('with the consent of the user, an update is fetched and installed by itself', async () => {
  const { app, disposers, files, folder, settings } = await createLauncher()
  await keepUpdated(app, new DesktopUpdater(app, folder, BASE))
  const submit = (root: BaseTask) => root.startAndWait() as Promise<any>
  const service = new BaseService(app, submit, await app.registry.get(kUpdater))
  // Registering this after keepUpdated is early enough, as the service is looked up only when a
  // download starts.
  app.registry.register(kFindService, (async () => service) as never)

  const archive = 'linux/1.1.0/app-1.1.0-linux.asar'
  files['auto/latest-linux.json'] = describeRelease('1.1.0', 'app-1.1.0-linux.asar')
  // There is no gzipped copy here, so the task falls back to the plain archive.
  files[archive] = await packScript('1.1.0')
  files[`${archive}.sha256`] = createHash('sha256').update(files[archive]).digest('hex')
  await service.checkUpdate()
  expect(settings.updateStatus).toBe('pending')
  // The status is already pending, so it is the change of this setting that starts the download.
  settings.autoDownloadSet(true)
  await vi.waitFor(() => expect(settings.updateStatus).toBe('ready'))
  const quit = () => Promise.all(disposers.map((dispose) => dispose()))
  // The first exit happens without consent to install, so the downloaded update stays pending. The
  // same disposers run again below, after the consent is given.
  await quit()
  expect(await folder.findUpdate()).toBeUndefined()
  settings.autoInstallOnAppQuitSet(true)
  await quit()
  expect(await readFile((await folder.findUpdate())!, 'utf8')).toBe('1.1.0')
})
