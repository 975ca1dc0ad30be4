import { expect, test } from 'vitest'
import { createLogReader } from './createLogReader.ts'
import { findLastError } from './findLastError.ts'
import type { LogRecord } from './LogRecord.ts'
import { parseLogLine } from './parseLogLine.ts'
import { parseLogText } from './parseLogText.ts'

test.each([
  ['[12:00:01] [Render thread/WARN]: Missing: sound', { date: '12:00:01', source: 'Render thread', level: 'warn', content: ' Missing: sound' }],
  ['[01Jan2026 12:00:01.000] [main/INFO] [FML/]: [x] Ready', { source: 'main@FML/', level: 'info', content: ' [x] Ready' }],
  ['[12:00:01] [main/INFO] no colon', { date: '12:00:01', content: 'no colon' }],
  ['[12:00:01] [main]: a\n[b]: c', { source: 'main', level: 'info', content: ' a\n[b]: c' }],
  ['Exception in thread "main": no memory', { tags: [], date: '', content: 'Exception in thread "main": no memory' }],
])('reads %s', (line, record) => expect(parseLogLine(line)).toMatchObject({ ...record, raw: line }))

test('cuts the streams of a game into messages, wherever the pieces end', () => {
  const records: LogRecord[] = []
  const [stdout, stderr] = [createLogReader(records), createLogReader(records)]
  stdout.read('[1] [main/INFO]: fir')
  stderr.read('Old graphics card\n')
  stdout.read('st\r')
  stdout.read(`
\tsecond line
<log4j:Event logger="a" timestamp="1700000000000" level="ERROR" thread="main">
  <log4j:Message><![CDATA[Cannot load]]></log4j:Message>
  <log4j:Throwable><![CDATA[java.io.IOException
\tat Main.main(Main.java:1)]]></log4j:Throwable>
</log4j:`)
  stdout.read('Event>\n<Alex> hi\n[2] [main/WARN]: unfinished')
  stderr.read('Use another one\n<log4j:Event level="FATAL">\n  <log4j:Message><![CDATA[No mem')
  stdout.end()
  stderr.end()

  expect(records.map(({ level, content }) => [level, content])).toEqual([
    ['info', 'Old graphics card\nUse another one'],
    ['info', ' first\n\tsecond line'],
    ['error', 'Cannot load\njava.io.IOException\n\tat Main.main(Main.java:1)\n<Alex> hi'],
    ['warn', ' unfinished'],
    ['fatal', 'No mem'],
  ])
})

test('an event that is never closed hides nothing', () => {
  const read = (next: string) => {
    const records: LogRecord[] = []
    createLogReader(records).read(`<log4j:Event level="INFO">\n<log4j:Message><![CDATA[Cut off\n${next}\n`)
    return records.map(({ content }) => content.split('\n')[0])
  }
  const event = '<log4j:Event level="INFO"><log4j:Message><![CDATA[Next]]></log4j:Message></log4j:Event>'
  expect(read(event)).toEqual(['Cut off', 'Next'])
  expect(read('[12:00:01] [main/INFO]: Next')).toEqual(['Cut off', ' Next'])
  expect(read('Next\n'.repeat(2000))[0]).toBe('Cut off')
})

test('a message without end becomes several', () => {
  const records: LogRecord[] = []
  createLogReader(records).read(`[1] [main/ERROR]: Crashed\n${'\tat Main\n'.repeat(250)}`)
  expect(records.map(({ level, content }) => [level, content.split('\n').length])).toEqual([
    ['error', 100],
    ['error', 100],
    ['error', 51],
  ])
})

test('a file begins with its first message, if it has any', () => {
  const read = (text: string) => parseLogText(text).map(({ content }) => content)
  expect(read('rest of a line\r\n[1] [main/INFO]: first\r\n\tsecond line\r\n[2] [main/INFO]: last')).toEqual([' first\n\tsecond line', ' last'])
  expect(read('2013-04-25 [INFO] old')).toEqual(['2013-04-25 [INFO] old'])
  expect(read('')).toEqual([])
})

test('who reads why a game has ended begins with its last error, unless much has happened since', () => {
  const start = '[17:00:01] [main/ERROR]: Old mod\n[17:00:02] [main/INFO]: Loading 61 mods\n'
  const error = `[17:00:03] [main/ERROR]: Incompatible mods found!\nInstall fabric-api, any version.\n${'\tat Main\n'.repeat(250)}`
  const end = '[17:00:04] [main/INFO]: Stopping!\n'
  const read = (text: string) => {
    const records = parseLogText(text)
    return records[findLastError(records)]?.content.split('\n')[0]
  }
  expect(read(start + error + end)).toBe(' Incompatible mods found!')
  expect(read(start + error + end.repeat(20))).toBeUndefined()
  for (const cause of ['Mixin apply for mod mill failed mill.json:Wheel from mod mill -> Block', 'Mixin apply failed mill.json:Wheel -> Block']) {
    expect(read(`${start}[17:00:03] [main/ERROR]: ${cause}\n\tat Main\n[17:00:03] [main/ERROR]: Minecraft has crashed!\n`)).toBe(` ${cause}`)
  }
})
