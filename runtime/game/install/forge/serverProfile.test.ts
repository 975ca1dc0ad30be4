/*
 * Tests how a server's start is found: from the text of an arguments file, or from the manifest of
 * the server's jar if the profile names no such file.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { InstallProfile } from '#shared/versions/InstallProfile'
import { createTestFolder } from '#tests/support/folders'
import { createJar } from '#tests/world/jars'
import { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import { createServerProfile, parseArgumentsFromArgsFile } from './serverProfile.ts'

// In the first case, `-p` and `--add-modules` take the next word along, while options with "=",
// `-D` or `-X` stand alone. The first other word is the main class, and the rest goes to the game.
// In the second, the jar's path is resolved against the folder.
test.each([
  [
    '-p a:b\n--add-modules ALL\n-Dx=y -Xmx2G --add-opens=a=b\nmain.Class\n--launchTarget forgeserver',
    { mainClass: 'main.Class', jvm: ['-p', 'a:b', '--add-modules', 'ALL', '-Dx=y', '-Xmx2G', '--add-opens=a=b'], game: ['--launchTarget', 'forgeserver'] },
  ],
  ['-Dx=y -jar server.jar nogui', { jar: join('/forge/server.jar'), jvm: ['-Dx=y'], game: ['nogui'] }],
])('the arguments of a server: %j', (text, expected) => {
  expect(parseArgumentsFromArgsFile(text, '/forge')).toEqual(expected)
})

test('a server without a file of arguments starts with its jar, which names what it needs', async () => {
  const folder = new MinecraftFolder(createTestFolder())
  const jar = folder.getLibraryByPath('net/minecraftforge/forge/1.16.5-36/forge-1.16.5-36.jar')
  mkdirSync(dirname(jar), { recursive: true })
  // The first path has too few parts for a Maven path and is skipped. The last one has the
  // classifier `all`.
  const manifest = 'Main-Class: Server\nClass-Path: minecraft_server.1.16.5.jar libraries/org/ow2/asm/9.1/asm-9.1.jar libraries/a/b/1/b-1-all.jar\n'
  writeFileSync(jar, await createJar({ 'META-INF/MANIFEST.MF': manifest }))
  // The `url` shows that the profile's own entry is used, not a new one with just the name.
  const asm = { name: 'org.ow2:asm:9.1', url: 'https://own.example/' }
  // No argument starts with `{ROOT}`, so the jar is found through `path`.
  const profile = { version: 'forge', minecraft: '1.16.5', path: 'net.minecraftforge:forge:1.16.5-36', libraries: [asm], processors: [{ args: [] }] }
  const libraries = [{ name: 'own:lib:1' }, { name: 'net.minecraftforge:forge:1.16.5-36:client' }]
  // The `:client` library is dropped, and the server's jar itself comes last.
  expect(await createServerProfile(profile as unknown as InstallProfile, { id: 'forge', libraries }, folder)).toMatchObject({
    id: 'forge',
    inheritsFrom: '1.16.5',
    mainClass: 'Server',
    libraries: [{ name: 'own:lib:1' }, asm, { name: 'a:b:1:all' }, { name: 'net.minecraftforge:forge:1.16.5-36' }],
  })
})
