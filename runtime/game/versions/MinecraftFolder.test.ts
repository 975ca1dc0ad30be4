import { join } from 'node:path'
import { expect, test } from 'vitest'
import { LibraryInfo } from './libraries.ts'
import { MinecraftFolder, MinecraftPath } from './MinecraftFolder.ts'

const folder = new MinecraftFolder(join('/games', 'data'))

test('files lie where the game looks for them', () => {
  expect(folder.getVersionJar('1.20.1')).toBe(join('/games/data/versions/1.20.1/1.20.1.jar'))
  expect(folder.getVersionJar('1.20.1', 'server')).toBe(join('/games/data/libraries/net/minecraft/server/1.20.1/server-1.20.1-bundled.jar'))
  expect(MinecraftPath.getVersionJar('1.20.1', 'server')).toBe(join('versions/1.20.1/1.20.1-server.jar'))
  expect(folder.getAsset('ab12')).toBe(join('/games/data/assets/objects/ab/ab12'))
  expect(MinecraftFolder.from(folder)).toBe(folder)
  expect(MinecraftFolder.from({ root: 'here' }).getNativesRoot('a')).toBe(join('here/versions/a/a-natives'))
})

test('nothing leads out of its folder', () => {
  for (const id of ['', '.', '..', 'a/b', '..\\b', '/etc']) expect(() => folder.getVersionRoot(id), id).toThrow('not a version id')
  const strays = [
    () => folder.getLibraryByPath('a/../../../x.jar'),
    () => folder.getAsset('../../../../x'),
    () => folder.getAssetsIndex('../../x'),
    () => folder.getMod('/etc/passwd'),
    () => folder.getVersionJar('1.20.1', '/../../../x'),
  ]
  for (const stray of strays) expect(stray, String(stray)).toThrow('outside')
})

test('coordinates and paths of libraries turn into each other', () => {
  const cases = [
    ['net.minecraft:launchwrapper:1.12', 'net/minecraft/launchwrapper/1.12/launchwrapper-1.12.jar'],
    ['org.lwjgl:lwjgl:3.3.1:natives-windows', 'org/lwjgl/lwjgl/3.3.1/lwjgl-3.3.1-natives-windows.jar'],
    ['a.b:c:1.0@zip', 'a/b/c/1.0/c-1.0.zip'],
    ['a:x:1.0-SNAPSHOT', 'a/x/1.0-SNAPSHOT/x-1.0-SNAPSHOT.jar'],
  ]
  for (const [name, path] of cases) {
    expect(LibraryInfo.resolve(name)).toMatchObject({ name, path, isSnapshot: name.includes('SNAPSHOT') })
    expect(LibraryInfo.resolveFromPath(path)).toMatchObject({ name, path })
  }
  expect(() => LibraryInfo.resolve('a:b')).toThrow(TypeError)
})
