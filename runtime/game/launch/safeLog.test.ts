import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { beforeAll, expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { buildGameJar } from '#tests/world/game/buildGame'
import { launch, launchServer } from './launch.ts'
import { getSafeLog, isAsSafe } from './safeLog.ts'

const jar = join(createTestFolder(), 'versions/game/game.jar')
beforeAll(() => buildGameJar(jar), 60_000)

// The third column is the chat line expected besides "Hello". It is empty for 1.7.10, whose
// configuration drops lines with "${", while 1.12.2 and 1.18 write the text unevaluated.
test.each([
  ['1.7.10', 'old-chat', ''],
  ['1.12.2', 'chat', '${jndi:x}'],
  ['1.18', 'chat', '${jndi:x}'],
])('what another player says is only written down by %s', async (minecraft, act, written) => {
  const log = getSafeLog(minecraft)
  // The backslash keeps "${" literal in the template string. Each order becomes two arguments,
  // such as "--act" and "chat:Hello".
  const options = { javaPath: 'java', log, extraMCArgs: [`${act}:Hello`, `${act}:\${jndi:x}`].flatMap((order) => ['--act', order]) }
  const version = {
    id: 'game',
    minecraftVersion: 'game',
    mainClass: 'standin.StandInGame',
    assets: '5',
    libraries: [],
    arguments: { jvm: ['-cp', jar], game: [] },
  }
  // The log configuration that the game's makers published before the vulnerability was known.
  const logging = { client: { argument: '-Dlog4j.configurationFile=${path}', file: { id: 'client.xml' } } }
  const start = (more: object = {}) => {
    const gamePath = createTestFolder()
    mkdirSync(join(gamePath, 'assets/log_configs'), { recursive: true })
    writeFileSync(join(gamePath, 'assets/log_configs/client.xml'), '<PatternLayout pattern="[%d{HH:mm:ss}] [%t/%level]: %msg%n"/>')
    return launch({ ...options, gamePath, extraJVMArgs: [], version: { ...version, ...more } as never, prechecks: [] })
  }
  const starts = [
    start(),
    start({ logging }),
    launchServer({ ...options, classPath: [jar], mainClass: version.mainClass, extraExecOption: { cwd: createTestFolder() } }),
  ]
  for (const output of await Promise.all(starts.map(async (start) => text((await start).stdout!)))) {
    // With an empty third column, the filter leaves just "Hello", so a dropped line must be
    // missing entirely.
    expect(output.match(/(?<=<Robin> ).*/g)).toEqual(['Hello', written].filter(Boolean))
  }
})

// In the second row, one pattern without {nolookups} spoils the other. In the fourth, {nolookups}
// is not enough, as 1.8.9 needs the filter.
test.each([
  ['1.12.2', '<XMLLayout/><PatternLayout pattern="%level %marker %msg{nolookups}%n"/>', true],
  ['1.12.2', '<PatternLayout pattern="%msg{nolookups}%n"/><PatternLayout pattern="%-5m%n"/>', false],
  ['1.12.2', '', false],
  ['1.8.9', '<PatternLayout pattern="%msg{nolookups}%n"/>', false],
  ['1.8.9', '<RegexFilter regex="(?s).*\\$\\{[^}]*\\}.*" onMatch="DENY" onMismatch="NEUTRAL"/><PatternLayout pattern="%msg%n"/>', true],
])('for %s, %s is as safe: %s', (minecraft, configuration, isSafe) => {
  expect(isAsSafe(configuration, getSafeLog(minecraft)!)).toBe(isSafe)
})

test('only versions that look up what is said are told how to write their logs', () => {
  // "1.18-rc4" is compared as 1.18 and "1.14_combat-3" as 1.14. "My pack" has no number to
  // compare, so it gets a configuration too.
  const versions = ['b1.7.3', '1.6.4', '1.18.1', '1.21', '22w05a', '26.1', '1.7', '13w41a', '1.18-rc4', '21w44a', '1.14_combat-3', 'My pack']
  expect(versions.map((version) => !!getSafeLog(version))).toEqual([false, false, false, false, false, false, true, true, true, true, true, true])
})
