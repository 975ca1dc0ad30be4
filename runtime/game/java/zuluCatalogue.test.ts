import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { getZuluJRE, setupZuluCache } from './zuluCatalogue.ts'

const send = vi.fn()
const createApp = () => ({ appDataPath: createTestFolder(), fetch: send }) as unknown as LauncherApp
const createPlatform = (os: string, arch: string, isMusl = false) => ({ os, arch, isMusl })

test.each([
  ['java-runtime-gamma', createPlatform('linux', 'x64'), 'zulu17.44.15-ca-fx-jre17.0.8-linux_x64.tar.gz'],
  ['java-runtime-gamma', createPlatform('linux', 'arm64'), 'zulu17.44.15-ca-jre17.0.8-linux_aarch64.tar.gz'],
  ['java-runtime-delta', createPlatform('linux', 'x64', true), 'zulu21.34.19-ca-jre21.0.3-linux_musl_x64.tar.gz'],
  ['jre-legacy', createPlatform('darwin', 'arm64'), 'zulu8.86.0.25-ca-fx-jre8.0.452-macosx_aarch64.tar.gz'],
  ['java-runtime-delta', createPlatform('win32', 'x64'), 'zulu21.34.19-ca-jre21.0.3-win_x64.zip'],
  // Windows on ARM also runs x64 builds.
  ['jre-legacy', createPlatform('win32', 'arm64'), 'zulu8.86.0.25-ca-jre8.0.452-win_x64.zip'],
  ['jre-legacy', createPlatform('win32', 'ia32'), 'zulu8.86.0.25-ca-jre8.0.452-win_i686.zip'],
])('%s for %o', async (component, platform, name) => {
  const { url } = await getZuluJRE(createApp(), component, platform)
  expect(url).toBe(`https://cdn.azul.com/zulu/bin/${name}`)
})

test('a newer list is taken over, but only if it can be trusted', async () => {
  const app = createApp()
  const modified = 'Wed, 01 Jan 2098 00:00:00 GMT'
  const build = {
    ...{ os: 'win32', architecture: 'arm64', features: [], sha256: 'a'.repeat(64) },
    url: 'https://cdn.azul.com/zulu/bin/zulu17-win_aarch64.zip',
  }
  const find = () => getZuluJRE(app, 'java-runtime-beta', createPlatform('win32', 'arm64'))
  const refresh = (change: object) => {
    send.mockResolvedValue(Response.json({ modified, 'java-runtime-beta': [{ ...build, ...change }] }))
    return setupZuluCache(app, 'https://maker.example/zulu.json')
  }
  const builtin = await find()
  await expect(refresh({ url: 'https://cdn.azul.com.evil.example/zulu/bin/java.zip' })).rejects.toThrow('no list of Zulu builds')
  await expect(refresh({ sha256: undefined })).rejects.toThrow('no list of Zulu builds')
  expect(await find()).toEqual(builtin)
  await refresh({})
  expect(await find()).toEqual(build)

  send.mockResolvedValue(new Response(null, { status: 304 }))
  await setupZuluCache(app, 'https://maker.example/zulu.json')
  expect(send).toHaveBeenLastCalledWith(expect.anything(), { headers: { 'If-Modified-Since': modified } })
  expect(await find()).toEqual(build)
  writeFileSync(join(app.appDataPath, 'zulu.json'), '{"modified"')
  expect(await getZuluJRE(app, 'jre-legacy', createPlatform('linux', 'x64'))).toBeDefined()
  await expect(getZuluJRE(app, 'jre-legacy', createPlatform('linux', 'riscv64'))).rejects.toThrow('No zulu jre found for linux riscv64')
})
