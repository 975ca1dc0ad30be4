import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { beforeAll, expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { buildGameJar } from '#tests/world/game/buildGame'
import { launch, launchServer } from './launch.ts'
import { getSafeLog } from './safeLog.ts'

const jar = join(createTestFolder(), 'versions/game/game.jar')
beforeAll(() => buildGameJar(jar), 60_000)

test.each([
  ['1.7.10', 'old-chat', ''],
  ['1.12.2', 'chat', '${jndi:x}'],
  ['1.18', 'chat', '${jndi:x}'],
])('what another player says is only written down by %s', async (minecraft, act, written) => {
  const log = getSafeLog(minecraft)
  const options = { javaPath: 'java', log, extraMCArgs: [`${act}:Hello`, `${act}:\${jndi:x}`].flatMap((order) => ['--act', order]) }
  const version = { id: 'game', minecraftVersion: 'game', mainClass: 'standin.StandInGame', assets: '5', libraries: [], arguments: { jvm: ['-cp', jar], game: [] } }
  const starts = [
    launch({ ...options, gamePath: createTestFolder(), extraJVMArgs: [], version: version as never, prechecks: [] }),
    launchServer({ ...options, classPath: [jar], mainClass: version.mainClass, extraExecOption: { cwd: createTestFolder() } }),
  ]
  for (const output of await Promise.all(starts.map(async (start) => text((await start).stdout!)))) {
    expect(output.match(/(?<=<Robin> ).*/g)).toEqual(['Hello', written].filter(Boolean))
  }
})

test('only versions that look up what is said are told how to write their logs', () => {
  const versions = ['b1.7.3', '1.6.4', '1.18.1', '1.21', '22w05a', '26.1', '1.7', '13w41a', '1.18-rc4', '21w44a']
  expect(versions.map((version) => !!getSafeLog(version))).toEqual([false, false, false, false, false, false, true, true, true, true])
})
