import { createPackage } from '@electron/asar'
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import { Settings } from '#shared/state/Settings'
import type { UpdateInfo } from '#shared/updates/UpdateInfo'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kSettings } from '../../core/registry/keys.ts'
import { DesktopUpdater } from './DesktopUpdater.ts'
import { ProgramFolder } from './ProgramFolder.ts'
import { writeSwapScript } from './windowsSwap.ts'

const BASE = 'https://updates.example/updates/auto'

/** A launcher of version 1.0.0 in a folder of its own, and the files that the update host has. */
async function createLauncher({ os = 'linux', env = 'raw', arch = 'x64', allowPrerelease = false } = {}) {
  const { app } = createTestApp()
  const files: Record<string, string | Buffer> = {}
  const fetch = vi.fn(async (url: string) => {
    const content = files[url.replace('https://updates.example/updates/', '')]
    return new Response(content as BodyInit, { status: content === undefined ? 404 : 200 })
  })
  const path = createTestFolder()
  await mkdir(join(path, 'main'))
  await writeFile(join(path, 'main/.sources'), 'first build')
  const relaunch = vi.fn()
  Object.assign(app, { appDataPath: createTestFolder(), platform: { os, arch }, env, version: '1.0.0', fetch, relaunch })
  app.registry.register(kSettings, Object.assign(new Settings(), { allowPrerelease }) as never)
  const folder = new ProgramFolder(path)
  return { path, files, fetch, folder, relaunch, updater: new DesktopUpdater(app, folder, BASE), pending: join(app.appDataPath, 'pending_update') }
}

const describeRelease = (name: string, asset: string) =>
  JSON.stringify({ tag_name: name, version: name, published_at: '', assets: [{ name: asset, browser_download_url: 'a' }] })

test.each([
  [{ os: 'linux' }, 'app-1.1.0-linux.asar', 'asar'],
  [{ os: 'linux', env: 'appimage' }, 'app-1.1.0-linux.asar', 'manual'],
  [{ os: 'osx' }, 'app-1.1.0-mac.asar', 'asar'],
  [{ os: 'windows', arch: 'arm64' }, 'app-1.1.0-win.asar', 'asar'],
  [{ os: 'windows' }, 'other', 'manual'],
  [{ os: 'windows', env: 'appx' }, 'other', 'appx'],
])('%j with %s is updated by "%s"', async (system, asset, operation) => {
  const { files, updater } = await createLauncher(system)
  for (const word of ['linux', 'mac', 'win']) files[`auto/latest-${word}.json`] = describeRelease('1.1.0', asset)
  expect(await updater.checkUpdateTask().startAndWait()).toMatchObject({ name: '1.1.0', newUpdate: true, operation, files: [{ url: 'a' }] })
})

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
  const { files, fetch, updater, pending } = await createLauncher({ arch: 'arm64' })
  const archive = 'linux/v1.1.0/app-1.1.0-linux-arm64.asar'
  const download = () => updater.downloadUpdateTask({ name: 'v1.1.0', operation: 'asar' } as UpdateInfo).startAndWait()
  const failure = { message: 'Fail to download asar update', errors: [{ name: 'UpdateAsarError', url: `https://updates.example/updates/${archive}` }] }
  await expect(download()).rejects.toMatchObject(failure)
  files[archive] = 'program'
  await expect(download()).rejects.toMatchObject(failure)
  files[`${archive}.sha256`] = createHash('sha256').update('packed program').digest('hex')
  await expect(download()).rejects.toMatchObject(failure)
  files[`${archive}.gz`] = gzipSync('packed program')
  await download()
  expect(await readFile(pending, 'utf8')).toBe('packed program')
  fetch.mockClear()
  await download()
  expect(fetch).toHaveBeenCalledTimes(1)
})

async function install({ updater, pending }: Awaited<ReturnType<typeof createLauncher>>, name: string) {
  const source = createTestFolder()
  await mkdir(join(source, 'main'))
  await writeFile(join(source, 'main/main.js'), name)
  await createPackage(source, pending)
  await updater.installUpdateAndQuit({ name, operation: 'asar' } as UpdateInfo)
}

test('an installed update is what starts, until the folder has a newer program of its own', async () => {
  const launcher = await createLauncher()
  const { folder, path, relaunch } = launcher
  const readUpdate = async () => readFile((await folder.findUpdate())!, 'utf8')
  expect(await folder.findUpdate()).toBeUndefined()
  await install(launcher, '1.1.0')
  expect(relaunch).toHaveBeenCalledWith([])
  expect([await readUpdate(), await readUpdate()]).toEqual(['1.1.0', '1.1.0'])

  // The next one was only half put in place when the machine stopped.
  await writeFile(folder.archive, 'half')
  expect(await readUpdate()).toBe('1.1.0')

  await writeFile(join(path, 'main/.sources'), 'second build')
  expect(await folder.findUpdate()).toBeUndefined()
  expect(existsSync(folder.archive)).toBe(false)
})

test('an update that cannot start is put aside, and does not come again by itself', async () => {
  const launcher = await createLauncher()
  const { folder, updater } = launcher
  await install(launcher, '1.1.0')
  await writeFile(folder.archive, 'damaged')
  await expect(folder.findUpdate()).rejects.toThrow('is not the update that was installed')
  folder.putAside()
  expect(await folder.findUpdate()).toBeUndefined()
  const offer = (name: string) => updater.isFitForAutomaticUpdate({ name, operation: 'asar' } as UpdateInfo)
  expect([offer('1.1.0'), offer('1.2.0')]).toEqual([false, true])
})

test('the script for Windows ends this launcher alone, and names files with any character', async () => {
  const folder = createTestFolder()
  const [asar, update] = ['C:\\100% Spiele\\app.asar', 'C:\\Jürgen\\pending_update']
  expect(await writeSwapScript(asar, update, folder)).toEqual(['cmd.exe', '/c', 'AutoUpdate.bat'])
  const lines = (await readFile(join(folder, 'AutoUpdate.bat'), 'utf8')).split('\r\n')
  expect(lines.slice(3, 6)).toEqual([
    `taskkill /f /pid ${process.pid}`,
    'copy /Y "C:\\Jürgen\\pending_update" "C:\\100%% Spiele\\app.asar"',
    'copy /Y "C:\\Jürgen\\pending_update.json" "C:\\100%% Spiele\\app.asar.json"',
  ])
})
