import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { canLink } from '#tests/support/conditions'
import { writeFiles } from '#tests/support/createInstanceApp'
import { createTestFolder } from '#tests/support/folders'
import { InstallBounds } from './InstallBounds.ts'

const OUTSIDE = [
  ...['../a', 'mods/../../a', 'mods/../a', '/etc/passwd', 'C:/a', '', '.', 'saves/.', './a', 'mods//a', 'mods\\..\\..\\a'],
  ...['Instance.JSON', 'instance-lock.json. ', '.install-profile', '.backups/a', 'Versions/1.20.1/1.20.1.json', 'libraries/a.jar', 'assets/a'],
  ...['instance.json. :a', 'a'.repeat(256), `${'a/'.repeat(32)}a`],
]

test('installations keep to the folder of the instance', async () => {
  const games = createTestFolder()
  writeFiles(games, { 'instances/pack/instance.json': '' })
  const allowed = ['mods/a.jar', 'config/instance.json', '..a/b']
  const files = [...allowed, ...OUTSIDE].map((path) => ({ path, hashes: {} }))
  expect((await new InstallBounds(join(games, 'instances/pack'), games).filter(files)).map(({ path }) => path)).toEqual(allowed)
})

test.runIf(canLink)('installations also go where the links of the player lead, but not to what all games share', async () => {
  const root = createTestFolder()
  const instance = join(root, 'games/instances/pack')
  const folders = ['../disk/libraries', '../other disk', 'versions', '.fabric', 'own', 'saves', 'instances/other/config', 'instances/pack/server/plugins'].map(
    (name) => join(root, 'games', name),
  )
  for (const folder of [...folders, join(root, 'home/pictures')]) mkdirSync(folder, { recursive: true })
  const link = (name: string, target: string) => symlinkSync(join(root, target), join(instance, name))
  symlinkSync(join(root, 'disk/libraries'), join(root, 'games/libraries'))
  symlinkSync(join(root, 'other disk'), join(root, 'disk/libraries/net'))
  link('saves', 'games/saves')
  link('schematics', 'games/own')
  link('config', 'games/instances/other/config')
  link('screenshots', 'home/pictures')
  link('server/libraries', 'games/libraries')
  link('shared', 'games')
  // The path of the game data folder may contain a link.
  symlinkSync(join(root, 'games'), join(root, 'link'))

  const allowed = [
    'mods/a.jar',
    'config/instance.json',
    '..a/b',
    'saves/World/level.dat',
    'config/a/b.txt',
    'screenshots/a.png',
    'server/plugins/a',
    'shared/saves/a',
    'schematics/a',
  ]
  const refused = [
    ...OUTSIDE,
    ...[
      'saves',
      'server/libraries/a.jar',
      'server/libraries/net/a.jar',
      'shared/a.json',
      'shared/jre/bin/java',
      'shared/.fabric/a',
      'shared/versions/a/b/c',
      'logs',
      'logs/a',
    ],
  ]
  const files = [...allowed, ...refused.slice(0, -1), 'logs/a'].map((path) => ({ path, hashes: {} }))
  for (const gameData of ['games', 'link']) {
    const bounds = new InstallBounds(join(root, gameData, 'instances/pack'), join(root, gameData))
    expect((await bounds.filter(files)).map(({ path }) => path)).toEqual([...allowed, 'logs/a'])
  }
})

test('of two names that the disk cannot tell apart, the last one is installed', async () => {
  const root = createTestFolder()
  // A disk that ignores the case also finds the instance's record by this name.
  writeFiles(root, { 'INSTANCE.JSON': '' })
  const files = ['config/Twin.cfg', 'config/twin.cfg', 'Fonts', 'fonts/a'].map((path) => ({ path, hashes: {} }))
  expect(await new InstallBounds(root, createTestFolder()).filter(files)).toEqual([files[1], files[3]])
})
