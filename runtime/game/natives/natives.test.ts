import { basename, delimiter } from 'node:path'
import { mkdirSync, writeFileSync } from 'node:fs'
import { expect, onTestFinished, test } from 'vitest'
import type { ResolvedLibrary } from '#shared/versions/ResolvedVersion'
import { createInstallService } from '#tests/support/createInstallService'
import { offerLibrary } from '#tests/world/libraries'
import { World } from '#tests/world/World'
import { generateArguments } from '../launch/generateArguments.ts'
import { LibraryInfo, resolveLibrary } from '../versions/libraries.ts'
import { pluginNativeReplacer } from './pluginNativeReplacer.ts'
import { chooseNativesTable, replaceLibs, type NativesTable } from './replaceLibs.ts'
import natives from './natives.json' with { type: 'json' }

const tables = Object.entries(natives as Record<string, NativesTable>)

test.each([
  ['1.16.5', 'osx', 'arm64', 'legacy-only', 'osx-arm64'],
  ['1.19.2', 'osx', 'arm64', 'legacy-only', undefined],
  ['1.19.2', 'osx', 'arm64', 'all', 'osx-arm64'],
  ['26.1', 'windows', 'arm64', 'legacy-only', undefined],
  ['24w14a', 'windows', 'arm64', 'legacy-only', undefined],
  ['1.20.1', 'linux', 'arm64', 'legacy-only', 'linux-arm64'],
  ['1.12.2', 'linux', 'arm', 'legacy-only', 'linux-arm32'],
  ['1.16.5', 'windows', 'x64', 'all', undefined],
  ['1.16.5', 'linux', 'x64', 'all', undefined],
  ['1.16.5', 'linux', 'loong64', 'all', undefined],
] as const)('%s on %s %s (%s) takes the table %s', (minecraft, name, arch, preference, table) => {
  expect(chooseNativesTable(minecraft, { name, arch, version: '' }, preference)).toBe(table)
})

test.each(tables)('%s: every replacement can be had, and the parts of LWJGL stay together', (key, table) => {
  const [name, arch] = key.split('-') as ['linux', string]
  const versions = new Map<string, string>()
  for (const [replaced, replacement] of Object.entries(table)) {
    if (!replacement) continue
    const library = resolveLibrary(replacement, { name, arch, version: '' })!
    expect(new URL(library.download.url).pathname).toContain(library.path)
    const [group, , version, natives] = replaced.split(':')
    if (group !== 'org.lwjgl') continue
    expect(library.classifier.startsWith('natives'), replaced).toBe(!!natives)
    expect(versions.get(version!) ?? library.version, replaced).toBe(library.version)
    versions.set(version!, library.version)
  }
})

test('a library without a replacement stays, and natives of the old form become ordinary libraries', () => {
  const resolve = (name: string, isNative = false) => ({ ...LibraryInfo.resolve(name), isNative }) as ResolvedLibrary
  const version = {
    libraries: [resolve('org.lwjgl:lwjgl:3.2.1:natives-macos', true), resolve('a:b:1'), resolve('net.java.jinput:jinput-platform:2.0.5:natives-osx', true)],
  }
  replaceLibs(version, { ...natives['osx-arm64'], 'net.java.jinput:jinput-platform:2.0.5:natives': null } as NativesTable, {
    name: 'osx',
    arch: 'arm64',
    version: '',
  })
  expect(version.libraries.map(({ name, isNative }) => [name, isNative])).toEqual([
    ['org.lwjgl:lwjgl:3.3.1:natives-macos-arm64', false],
    ['a:b:1', false],
    ['net.java.jinput:jinput-platform:2.0.5:natives-osx', true],
  ])
})

test('a jar that takes the place of two libraries is named once', () => {
  const resolve = (name: string, isNative: boolean) => ({ ...LibraryInfo.resolve(name), isNative }) as ResolvedLibrary
  const version = { libraries: [resolve('ca.weblite:java-objc-bridge:1.0.0', false), resolve('ca.weblite:java-objc-bridge:1.0.0:natives-osx', true)] }
  replaceLibs(version, natives['osx-arm64'] as NativesTable, { name: 'osx', arch: 'arm64', version: '' })
  expect(version.libraries.map(({ name }) => name)).toEqual(['ca.weblite:java-objc-bridge:1.1'])
})

test('an install for another processor fetches what its start names', async () => {
  const world = await World.start()
  onTestFinished(() => world.close())
  const central = 'https://repo1.maven.org/maven2/'
  for (const kind of ['', ':natives-linux-arm64']) await offerLibrary(world, `org.lwjgl:lwjgl:3.3.2${kind}`, central)
  world.offer('https://index.example/', '{"objects":{}}')
  const { app, service, versions, folder, root } = await createInstallService(world)
  Object.assign(app, { platform: { os: 'linux', arch: 'arm64', osRelease: '' } })
  await pluginNativeReplacer(app)
  const libraries = ['org.lwjgl:lwjgl:3.3.1', 'org.lwjgl:lwjgl:3.3.1:natives-linux'].map((name) => ({ name, downloads: { artifact: {} } }))
  const assetIndex = { id: '1', url: 'https://index.example/', sha1: '' }
  mkdirSync(folder.getVersionRoot('1.20.1'), { recursive: true })
  writeFileSync(folder.getVersionJson('1.20.1'), JSON.stringify({ id: '1.20.1', mainClass: 'Main', libraries, assets: '1', assetIndex }))

  await service.installDependencies('1.20.1')
  const fetched = world.requests.map(({ url }) => basename(url.pathname)).filter((name) => name.endsWith('.jar'))
  const version = await versions.resolveLocalVersion('1.20.1')
  const words = await generateArguments({ javaPath: 'java', gamePath: root, resourcePath: root, version })
  const [, ...classPath] = words[words.indexOf('-cp') + 1]!.split(delimiter)
    .map((path) => basename(path))
    .reverse()
  expect(new Set(fetched)).toEqual(new Set(classPath))
  expect(classPath).toContain('lwjgl-3.3.2-natives-linux-arm64.jar')
})

test.each([
  // Where an ARM build is missing, of the game's libraries or of Java, everything is x64.
  ['1.12.2', 'osx', 'jre-legacy', 'x64', 'natives-macos'],
  ['1.16.5', 'osx', 'jre-legacy', 'arm64', 'natives-macos-arm64'],
  ['1.16.5', 'windows', 'jre-legacy', 'x64', 'natives-windows'],
  ['1.19.2', 'windows', 'java-runtime-gamma', undefined, 'natives-windows'],
] as const)('on ARM, %s for %s has libraries and a Java for one processor', async (id, os, component, arch, classifier) => {
  const world = await World.start()
  onTestFinished(() => world.close())
  const { app, versions, folder } = await createInstallService(world)
  Object.assign(app, { appDataPath: folder.root, platform: { os, arch: 'arm64', osRelease: '' } })
  await pluginNativeReplacer(app)
  const natives = Object.fromEntries(['linux', 'osx', 'windows'].map((system) => [system, classifier.replace('-arm64', '')]))
  const libraries = [{ name: 'org.lwjgl:lwjgl:3.2.1', natives, downloads: { classifiers: { [natives.linux!]: {} } } }]
  mkdirSync(folder.getVersionRoot(id), { recursive: true })
  writeFileSync(folder.getVersionJson(id), JSON.stringify({ id, mainClass: 'Main', libraries, javaVersion: { component, majorVersion: 8 } }))
  const version = await versions.resolveLocalVersion(id)
  expect([version.javaVersion.arch, version.libraries[0]!.classifier]).toEqual([arch, classifier])
})
