import { execFile } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startDisplay, type Display } from '#tests/driver/display'
import { hasLinuxDesktop } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { createDialogs } from './createDialogs.ts'

const run = promisify(execFile)

let display: Display
const dialogs = createDialogs(() => undefined)

beforeAll(async () => {
  display = await startDisplay()
  vi.stubEnv('DISPLAY', display.name)
})

afterAll(async () => {
  vi.unstubAllEnvs()
  await display.close()
})

async function press(title: string, key: string) {
  // `xdotool` fails if a window closes while it searches.
  await vi.waitFor(() => run('xdotool', ['search', '--sync', '--onlyvisible', '--name', title, 'windowactivate', '--sync']), 60_000)
  // The dialog ignores keys until its list of files is complete.
  await sleep(1000)
  await run('xdotool', ['key', key])
}

test.runIf(hasLinuxDesktop)('the user chooses a file, gives up, and agrees to a question', async () => {
  const file = join(createTestFolder(), 'my pack.zip')
  writeFileSync(file, '')
  const chosen = dialogs.showOpenDialog({ title: 'Packs', defaultPath: file, filters: [{ name: 'Packs', extensions: ['zip'] }] })
  await press('Packs', 'Return')
  expect(await chosen).toEqual({ canceled: false, filePaths: [file] })

  const cancelled = dialogs.showSaveDialog({ title: 'Save' })
  await press('Save', 'Escape')
  expect(await cancelled).toEqual({ canceled: true, filePath: undefined })

  const folder = createTestFolder()
  const saved = dialogs.showSaveDialog({ title: 'Export', defaultPath: join(folder, 'Sky'), filters: [{ name: 'Packs', extensions: ['zip'] }] })
  await press('Export', 'Return')
  expect(await saved).toEqual({ canceled: false, filePath: join(folder, 'Sky.zip') })

  // zenity would read "&" and "<" as markup.
  const agreed = dialogs.showQuestion({ title: 'Question', message: 'https://a.test/?b=1&c=<d>', buttons: ['No', 'Yes'] })
  await press('Question', 'Return')
  expect(await agreed).toEqual({ response: 1 })
})
