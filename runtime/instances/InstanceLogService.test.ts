/*
 * Checks how logs, crash reports and screenshots are read, listed, shown and removed, using real
 * files in a test folder. Each test fills an instance folder through one helper. Most then call
 * the services that it returns, while the test of long logs calls `readLog` directly to set a
 * small limit. Calls to the shell and the logger are recorded, so that tests can also check what
 * was shown or reported.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import iconv from 'iconv-lite'
import { expect, test, vi } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { listEntries } from '#tests/support/listFiles'
import { decode, guessEncodingByBuffer } from '../game/launch/output/encoding.ts'
import { kEncodingWorker, type EncodingWorker } from '../game/launch/output/EncodingWorker.ts'
import { InstanceLogService } from './InstanceLogService.ts'
import { InstanceScreenshotService } from './InstanceScreenshotService.ts'
import { readLog } from './readLog.ts'

/**
 * Calls the real functions for encodings directly, so the tests cover the guessing of an encoding
 * without starting a worker.
 */
const worker: EncodingWorker = {
  decode: async (bytes, encoding) => decode(bytes, encoding),
  guessEncodingByBuffer: async (bytes) => guessEncodingByBuffer(bytes),
}

/**
 * Keys of `files` are paths relative to the instance. The three folders are made first, as
 * `writeFileSync` does not create parents.
 */
async function createInstance(files: Record<string, string | Buffer>) {
  const { app, logger } = createTestApp()
  const showItemInFolder = vi.fn()
  Object.assign(app, { shell: { showItemInFolder } })
  // The worker must be registered before the log service is created, as its constructor has it
  // injected.
  app.registry.register(kEncodingWorker, worker)
  const path = createTestFolder()
  for (const folder of ['logs', 'crash-reports', 'screenshots']) mkdirSync(join(path, folder))
  for (const [name, content] of Object.entries(files)) writeFileSync(join(path, name), content)
  const logs = await app.registry.getOrCreate(InstanceLogService)
  const screenshots = await app.registry.getOrCreate(InstanceScreenshotService)
  return { path, logger, showItemInFolder, logs, screenshots }
}

const english = '[12:00:00] [main/INFO]: Hello\n'.repeat(1000)
const russian = '[12:00:00] [main/INFO]: Не удалось найти указанный файл или папку\n'
const chinese = '[12:00:00] [main/INFO]: 系统找不到指定的文件，请检查路径是否正确\n'

// In the last case, level 0 stores the text uncompressed. Cutting 100 bytes from the archive of
// 60,000 characters thus costs only the end, and the first 30,000 can still be read.
test.each<[string, string, Buffer]>([
  ['latest.log', russian, Buffer.from(russian)],
  ['windows.log', russian, iconv.encode(russian, 'cp1251')],
  ['2024-01-01-1.log.gz', chinese, gzipSync(iconv.encode(chinese, 'gb18030'))],
  ['cut.log.gz', english, gzipSync(english.repeat(2), { level: 0 }).subarray(0, -100)],
])('%s is read as the text that it holds', async (name, text, content) => {
  const { path, logs } = await createInstance({ [`logs/${name}`]: content })
  // Only the beginning is compared, as the cut log holds more text than the 30,000 characters
  // expected.
  expect((await logs.getLogContent(path, name)).slice(0, text.length)).toBe(text)
})

test('of a long log, packed or not, the beginning and the end are read', async () => {
  // About 940,000 characters, far above the 100,000 given to `readLog`, so the middle has to be
  // left out. The letters ö and ß take two bytes each in UTF-8, which tests decoding around the
  // cuts as well.
  const lines = Array.from({ length: 50_000 }, (_, line) => `[line ${line}] Größe`).join('\n')
  const { path } = await createInstance({ 'logs/a.log': lines, 'logs/a.log.gz': gzipSync(lines) })
  for (const name of ['a.log', 'a.log.gz']) {
    const text = await readLog(join(path, 'logs', name), worker, 100_000)
    expect(text.length).toBeGreaterThan(80_000)
    expect(text.length).toBeLessThan(200_000)
    // The mark stands where the middle was. The patterns check that both cuts fall between lines,
    // and the last check that neither part was altered.
    const [first, last] = text.split('[…]\n')
    expect(first).toMatch(/Größe\n$/)
    expect(last).toMatch(/^\[line \d+\] Größe\n/)
    expect([lines.startsWith(first!), lines.endsWith(last!), first!.length > 20_000]).toEqual([true, true, true])
  }
})

test('the token that the game was started with is not shown', async () => {
  // The token contains a dot, a hyphen and an underscore, and is followed once by a colon and once
  // by a comma. All of it must go, while the text around it stays.
  const line = '[Client thread/INFO]: (Session ID is token:eyJh.bG-c_i.OiJ:0f5)\nLaunched with [--username, Alex, --accessToken, eyJh.bG-c_i.OiJ, --width]\n'
  const { path, logs } = await createInstance({ 'logs/a.log': line, 'crash-reports/a.txt': line })
  const shown = line.replaceAll('eyJh.bG-c_i.OiJ', '***')
  expect([await logs.getLogContent(path, 'a.log'), await logs.getCrashReportContent(path, 'a.txt')]).toEqual([shown, shown])
})

test('files are listed, shown and removed in their folder only', async () => {
  const { path, logs, logger, showItemInFolder } = await createInstance({
    'logs/latest.log': 'a',
    'logs/debug.txt.bak': '',
    'crash-reports/crash.txt': 'b',
    'crash-reports/notes.log': '',
    'options.txt': 'c',
  })
  // The ending decides: "debug.txt.bak" is no log, and "notes.log" is no crash report although it
  // lies in that folder.
  expect([await logs.listLogs(path), await logs.listCrashReports(path)]).toEqual([['latest.log'], ['crash.txt']])
  expect(await logs.listLogs(join(path, 'nowhere'))).toEqual([])
  expect(await logs.getLogContent(path, '../options.txt')).toBe('')
  // An absolute path is accepted for a crash report, even with white space around it.
  expect(await logs.getCrashReportContent(path, ` ${join(path, 'options.txt')}\n`)).toBe('c')
  expect(await logs.getCrashReportContent(path, 'missing.txt')).toBe('')
  // This must come before the next call: a missing report is not logged as an error, but a name
  // that leads outside is.
  expect(logger.error).not.toHaveBeenCalled()
  expect(await logs.getCrashReportContent(path, '../options.txt')).toBe('')
  expect(logger.error).toHaveBeenCalledWith(expect.objectContaining({ name: 'GetCrashContentError' }))

  logs.showLog(path, 'latest.log')
  expect(showItemInFolder).toHaveBeenCalledWith(join(path, 'logs/latest.log'))
  // `showCrash` throws at once instead of returning a promise, hence the function around the call.
  expect(() => logs.showCrash(path, '../options.txt')).toThrow('outside')

  // Each name is removed twice, as removing a file that is already gone must not fail.
  for (const name of ['latest.log', 'latest.log']) await logs.removeLog(path, name)
  for (const name of ['crash.txt', 'crash.txt']) await logs.removeCrashReport(path, name)
  await expect(logs.removeCrashReport(path, '../options.txt')).rejects.toThrow('outside')
  // "options.txt" is still there, so the refused removal has deleted nothing.
  expect(listEntries(path)).toEqual(['crash-reports', 'crash-reports/notes.log', 'logs', 'logs/debug.txt.bak', 'options.txt', 'screenshots'])
})

test('screenshots have addresses that lead back to their files', async () => {
  // The space and the "#" need escaping in an address: an unescaped "#" would start a fragment and
  // cut off the name.
  const { path, screenshots, showItemInFolder } = await createInstance({ 'screenshots/at home #1.png': '' })
  const [url, ...others] = await screenshots.getScreenshots(path)
  expect([others, await screenshots.getScreenshots(join(path, 'nowhere'))]).toEqual([[], []])
  await screenshots.showScreenshot(url!)
  // An address that belongs to no screenshot of the instance shows nothing and does not reject, so
  // one call is recorded in total.
  await screenshots.showScreenshot('http://launcher/media?path=/nowhere.png')
  expect(showItemInFolder.mock.calls).toEqual([[join(path, 'screenshots/at home #1.png')]])
})
