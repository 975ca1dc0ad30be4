import { expect, test } from 'vitest'
import { OutputReader } from './OutputReader.ts'

test('the signs in the output are found in whole lines, however it is cut', () => {
  const log = [
    '[main/INFO]: LWJGL Version: 3.3.1',
    '---- Minecraft Crash Report ----',
    'Description: Unexpected error',
    '#@!@# Game crashed! Crash report saved to: #@!@# /games/crash report.txt',
  ].join('\r\n')
  for (const size of [1, 10, 1000]) {
    const output = new OutputReader()
    for (let i = 0; i < log.length; i += size) output.read(log.slice(i, i + size))
    expect(output).toMatchObject({
      isReady: true,
      crashReport: log.slice(log.indexOf('----')),
      crashReportLocation: '/games/crash report.txt',
    })
  }
  const server = new OutputReader()
  server.read('[Server thread/ERROR]: This crash report has been saved to: /games/server/crash-reports/crash-server.txt\n')
  expect(server.crashReportLocation).toBe('/games/server/crash-reports/crash-server.txt')
  const endless = new OutputReader()
  endless.read('[main/ERROR]: Failed to start the minecraft server\n')
  for (let i = 0; i < 300; i++) endless.read('x'.repeat(10_000))
  expect(endless.isReady).toBe(false)
  expect(endless.crashReport).toHaveLength(1024 * 1024)
  expect(endless.crashReport).toMatch(/^\[main\/ERROR]: Failed/)
})

test('nobody crashes a game by talking of it', () => {
  const output = new OutputReader()
  const heads = ['[Render thread/INFO]: [CHAT] Robin: ', ...['<Robin>', '[Not Secure] <Robin>', '* Robin', '[Robin]'].map((name) => `[Server thread/INFO]: ${name} `), '[Server thread/INFO]: <Robin> <![CDATA[']
  for (const speech of heads) {
    output.read(`[12:00:00] ${speech}---- Minecraft Crash Report ----\n[12:00:00] ${speech}Crash report saved to: /secret.txt\n`)
  }
  expect(output).toMatchObject({ crashReport: '', crashReportLocation: '' })
})

test.each([
  '2013-07-01 12:00:00 [WARNING] **** FAILED TO BIND TO PORT!',
  '[12:00:00] [Server thread/ERROR] [minecraft/DedicatedServer]: Failed to start the minecraft server',
  '[12:00:00] [main/ERROR] (Minecraft) Failed to start the minecraft server',
  '[12:00:00] [main/INFO] [STDOUT]: [net.minecraft.init.Bootstrap:printToSYSOUT:553]: ---- Minecraft Crash Report ----',
  '  <log4j:Message><![CDATA[---- Minecraft Crash Report ----',
])('a crash is heard in whatever form the log is: %s', (line) => {
  const output = new OutputReader()
  output.read(line)
  expect(output.crashReport).toBe(line)
})
