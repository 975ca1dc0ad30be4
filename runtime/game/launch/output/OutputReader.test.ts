/*
 * Feeds `OutputReader` with hand-written lines and recorded logs, and checks the fields that its
 * `read` method updates. The text is mostly cut into small pieces, because a reader keeps the
 * unfinished line between calls and examines it again when more text arrives. The tests cover real
 * crashes, reports that must be ignored, and players who quote a crash. A reader carries its state
 * from call to call, so a new one is made wherever an earlier text must not influence the result.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { OutputReader } from './OutputReader.ts'

test('the signs in the output are found in whole lines, however it is cut', () => {
  // The LWJGL line makes the reader ready. The path contains a space, so the location must not end
  // at the first blank.
  const log = [
    '[main/INFO]: LWJGL Version: 3.3.1',
    '---- Minecraft Crash Report ----',
    'Description: Unexpected error',
    '#@!@# Game crashed! Crash report saved to: #@!@# /games/crash report.txt',
  ].join('\r\n')
  // Size 1 examines a line again after each character, 10 cuts inside the markers, and 1000 passes
  // the whole log in one call. The result must be the same.
  for (const size of [1, 10, 1000]) {
    const output = new OutputReader()
    for (let i = 0; i < log.length; i += size) output.read(log.slice(i, i + size))
    expect(output).toMatchObject({
      isReady: true,
      crashReport: log.slice(log.indexOf('----')),
      crashReportLocation: '/games/crash report.txt',
    })
  }
  // Servers word the message differently, with "has been" before "saved to". The level ERROR
  // matters: the same text from the server thread as INFO would count as a player's.
  const server = new OutputReader()
  server.read('[Server thread/ERROR]: This crash report has been saved to: /games/server/crash-reports/crash-server.txt\n')
  expect(server.crashReportLocation).toBe('/games/server/crash-reports/crash-server.txt')
  const endless = new OutputReader()
  endless.read('[main/ERROR]: Failed to start the minecraft server\n')
  // These are 3,000,000 characters without a line break, far more than the 1,048,576 that a report
  // may have. The beginning is kept, as it explains the crash, and the rest is dropped.
  for (let i = 0; i < 300; i++) endless.read('x'.repeat(10_000))
  expect(endless.isReady).toBe(false)
  expect(endless.crashReport).toHaveLength(1024 * 1024)
  expect(endless.crashReport).toMatch(/^Failed/)
})

/** Reads a recorded log of the game. There is one for each mod loader and log format. */
const readLog = (name: string) => readFileSync(join(import.meta.dirname, 'logs', `${name}.txt`), 'utf8')

test.each([
  ['minecraft-1.7-plain', 'Ticking entity', '2015-03-14_18.21.03-client'],
  ['minecraft-1.12-xml', 'Rendering overlay', '2018-12-24_20.15.30-client'],
  ['minecraft-1.21-xml', 'Unexpected error', '2025-01-06_21.40.12-client'],
  ['minecraft-26.1-plain', 'Initializing game', '2026-05-06_21.40.12-client'],
  ['forge-1.7-plain', 'Initializing game', '2020-08-01_16.31.40-client'],
  ['forge-1.12-plain', 'Ticking block entity', '2020-08-01_16.32.12-client'],
  ['forge-1.12-xml', 'There was a severe problem', '2020-08-01_16.32.12-client'],
  ['forge-1.16-plain', 'Rendering screen', '2021-08-01_16.32.12-client'],
  ['forge-1.20-xml', 'Ticking player', '2023-10-02_19.05.44-client'],
  ['forge-1.20-mods-plain', '', '2023-10-02_19.05.44-fml'],
  ['neoforge-1.21-plain', 'Rendering item', '2025-02-02_20.12.44-client'],
  ['neoforge-26.1-xml', 'mouseClicked event handler', '2026-06-01_20.12.44-client'],
  ['fabric-1.16-plain', 'Unexpected error', '2021-03-21_17.04.20-client'],
  ['fabric-1.20-xml', 'Initializing game', '2024-03-21_17.04.20-client'],
  ['fabric-1.21-plain', 'Watching Server', '2025-03-21_17.04.20-client'],
])('the crash of %s is heard, and nothing before it', (name, description, file) => {
  // The recordings are read with both kinds of line ends. The pieces have up to 50 characters, and
  // `[^]` also matches line breaks, so a cut can fall inside a marker or between "\r" and "\n".
  for (const end of ['\n', '\r\n']) {
    const output = new OutputReader()
    for (const piece of readLog(name)
      .replaceAll('\n', end)
      .match(/[^]{1,50}/g)!)
      output.read(piece)
    // The anchor `^` proves that no earlier output got into the report. An empty description is
    // passed on as the pattern itself, which any string contains, so the text is not checked then.
    expect(output.crashReport).toMatch(description && new RegExp(`^---- Minecraft Crash Report ----\\r?\\n// Oops[^]*Description: ${description}`))
    // Paths are split at both separators, as a log may come from Windows or another system.
    expect(output.crashReportLocation.split(/[\\/]/).at(-1)).toBe(`crash-${file}.txt`)
  }
})

test('a crash of Java is heard, and the report about a loading screen is none', () => {
  const [java, forge] = [new OutputReader(), new OutputReader()]
  java.read(readLog('java-21-plain'))
  expect(java.crashReport).toMatch(/^# A fatal error[^]*atio6axx/)
  // 16:32:12 is also the time in the name of this log's crash file. Cutting at its first
  // occurrence leaves what was printed before the real crash.
  forge.read(readLog('forge-1.12-plain').split('[16:32:12]')[0]!)
  expect(forge).toMatchObject({ isReady: true, crashReport: '', crashReportLocation: '' })
})

test('a game that closes slowly has not crashed, but a world that cannot be saved meanwhile has', () => {
  const log = [
    '[21:40:12] [Render thread/INFO]: Stopping!',
    '---- Minecraft Crash Report ----',
    '// Sorry :(',
    '',
    'Description: Client shutdown',
    '',
    'java.lang.Error: Watchdog',
    '#@!@# Game crashed! Crash report saved to: #@!@# /games/crash-reports/crash-client.txt',
    '',
  ].join('\r\n')
  for (const size of [1, 10, 1000]) {
    const output = new OutputReader()
    for (let i = 0; i < log.length; i += size) output.read(log.slice(i, i + size))
    // "Stopping!" sets `isLeft`, the marker starts a report, and the description "Client shutdown"
    // discards it again. The path is then skipped because "Game crashed!" stands before it in the
    // line.
    expect(output).toMatchObject({ isLeft: true, crashReport: '', crashReportLocation: '' })
    // This line lacks "Game crashed!", so its path is accepted although the game is closing
    // slowly. The location alone is enough for the watcher to report a crash.
    output.read('[21:40:31] [Server thread/ERROR]: This crash report has been saved to: /games/crash-reports/crash-server.txt\n')
    expect(output.crashReportLocation).toBe('/games/crash-reports/crash-server.txt')
  }
})

test('nobody crashes a game by talking of it', () => {
  const output = new OutputReader()
  // Some heads are recognised by the speaker, such as "[CHAT]" or a name in angle brackets. "Robin
  // was slain by" has no speaker and is ignored because the server thread logs it as INFO. The
  // last head comes from another thread, so there the name has to suffice.
  const heads = [
    '[Render thread/INFO]: [CHAT] Robin: ',
    ...['<Robin>', '[Not Secure] <Robin>', '* Robin', '[Robin]'].map((name) => `[Server thread/INFO]: ${name} `),
    '[Server thread/INFO]: <Robin> <![CDATA[',
    '[Server thread/INFO]: Robin was slain by ',
    '[Async Chat Thread - #1/INFO]: <[Owner] Robin> ',
  ]
  for (const speech of heads) {
    output.read(`[12:00:00] ${speech}---- Minecraft Crash Report ----\n[12:00:00] ${speech}Crash report saved to: /secret.txt\n`)
  }
  // One reader has heard all the heads, and a report or path taken from one of them would still be
  // there.
  expect(output).toMatchObject({ crashReport: '', crashReportLocation: '' })
})

test.each([
  '2013-07-01 12:00:00 [WARNING] **** FAILED TO BIND TO PORT!',
  '2013-07-01 12:00:00 [INFO] [STDOUT] ---- Minecraft Crash Report ----',
  '[12:00:00] [Server thread/ERROR] [minecraft/DedicatedServer]: Failed to start the minecraft server',
  '[12:00:00] [main/ERROR] (Minecraft) Failed to start the minecraft server',
  '12:00:00.123 [main] ERROR net.minecraft.server.Main - Failed to start the minecraft server',
  '# There is insufficient memory for the Java Runtime Environment to continue.',
])('a crash is heard whatever stands before it: %s', (line) => {
  const output = new OutputReader()
  // There is no line break at the end, so the marker must be found in an unfinished line.
  output.read(line)
  // The report must be a part of the line. If it is empty, "a crash" is looked for instead, which
  // none of the lines contains, and the test fails.
  expect(line).toContain(output.crashReport || 'a crash')
})
