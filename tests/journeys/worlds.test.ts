import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { existsSync, lstatSync, mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect } from 'vitest'
import { answerFileDialogs } from '../driver/answerFileDialogs.ts'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { chooseForRow, listRows, press } from '../driver/rows.ts'
import { canLinkFolders } from '../support/conditions.ts'
import { isWine } from '../wine/driver.ts'

const WORLDS = join(import.meta.dirname, '../../runtime/formats/testData/worlds.zip')

/** Creates a world whose only data is the time when it was last played. */
function createWorld(folder: string, lastPlayed: number) {
  const name = (text: string) => [0, text.length, ...Buffer.from(text)]
  const level = Uint8Array.from([10, 0, 0, 10, ...name('Data'), 4, ...name('LastPlayed'), 0, 0, 0, 0, 0, 0, 0, lastPlayed, 0, 0])
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'level.dat'), gzipSync(level))
}

async function listSaveFolders(launcher: Launcher): Promise<string[]> {
  const { instances } = await launcher.call('InstanceService', 'getSharedInstancesState')
  return instances.map(({ path }: { path: string }) => join(path, 'saves'))
}

journey('a world is taken in, out and in again', async ({ home, display, start }) => {
  const name = 'What we have built together on the island since last summer'
  execFileSync('unzip', ['-q', WORLDS, 'Java/*', '-d', home.folder])
  renameSync(home.path('Java'), home.path(name))
  await home.skipSetup({ locale: 'en' })
  const launcher = await start()
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
  const [saves] = await listSaveFolders(launcher)

  await launcher.click('Saves')
  await launcher.see('Drag save zip here to Import')
  await launcher.drop(home.path(name))
  await expect.poll(() => listRows(page)).toEqual([name])
  expect(readdirSync(join(saves, name))).toEqual(['level.dat'])
  await launcher.see('Technical Information')

  // By default, the archive is not saved beside the world, where it would be deleted with the game.
  const archive = home.path(`${name}.zip`)
  // File dialogs on Windows need PowerShell, which Wine does not have.
  if (isWine) await answerFileDialogs(page, archive)
  await chooseForRow(page, name, 'Export Save')
  if (!isWine) {
    // The dialog accepts keys only after it has loaded its list of files.
    await display.xdotool('search', '--sync', '--onlyvisible', '--name', 'Export the Save', 'windowactivate', '--sync', 'sleep', 1)
    await display.xdotool('key', 'Return')
  }
  await expect.poll(() => existsSync(archive)).toBe(true)
  expect(String(execFileSync('unzip', ['-t', archive]))).toContain('No errors detected')

  await page.locator(`#left-pane [aria-label="${name}"]`).click({ button: 'right' })
  await page.waitForSelector('.v-menu .text')
  // The names of actions in the menu stay readable even if the world has a long name.
  const widths = await page.$$eval('.v-menu .text > :first-child', (parts) => parts.map(({ clientWidth }) => clientWidth))
  expect(Math.min(...widths)).toBeGreaterThan(50)
  await page.locator('.v-menu ::-p-text(Delete)').click()
  await page.locator('.v-dialog ::-p-aria([name="Delete"][role="button"])').click()
  await expect.poll(() => listRows(page)).toEqual([])
  renameSync(archive, home.path('Island.zip'))
  writeFileSync(home.path('notes.txt'), 'no world')
  await launcher.drop(home.path('notes.txt'), home.path('Island.zip'))
  await launcher.see('notes.txt')
  await expect.poll(() => listRows(page)).toEqual(['Island'])
})

journey('a world cannot be deleted while it is exported, and the launcher does not end before that', async ({ home, start }) => {
  await home.skipSetup({ locale: 'en' })
  const launcher = await start()
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
  const [saves] = await listSaveFolders(launcher)
  createWorld(join(saves, 'Island'), 0)
  // The world is large enough for its export to be paused before it has finished.
  writeFileSync(join(saves, 'Island/large.mca'), randomBytes(40_000_000))
  await launcher.click('Saves')
  await expect.poll(() => listRows(page)).toEqual(['Island'])

  const archive = home.path('Island.zip')
  const options = { instancePath: join(saves, '..'), saveName: 'Island', destination: archive }
  // The page is closed before the export has finished, so this call fails.
  launcher.call('InstanceSavesService', 'exportSave', options).catch(() => {})
  await page.waitForFunction(async () => {
    const { taskMonitor } = window as any
    const work = (await taskMonitor.subscribe()).find(({ path }: { path: string }) => path === 'work.exportWorld')
    if (work) await taskMonitor.pause(work.uuid)
    return !!work
  })
  await chooseForRow(page, 'Island', 'Delete')
  await press(page, 'Delete')
  await launcher.see('"Export the world Island" still needs these files')
  await page.close()

  expect(await launcher.exited()).toBe(0)
  expect(String(execFileSync('unzip', ['-t', archive]))).toContain('No errors detected')
  expect(readdirSync(join(saves, 'Island')).sort()).toEqual(['large.mca', 'level.dat'])
})

journey.runIf(canLinkFolders)('two games share their worlds', async ({ home, start }) => {
  await home.skipSetup({ locale: 'en' })
  const launcher = await start()
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
  await launcher.call('InstanceService', 'createInstance', { name: 'Castle' })
  const [first, second] = await listSaveFolders(launcher)
  createWorld(join(first, 'Island'), 0)

  for (const name of ['Minecraft', 'Castle']) {
    await page.locator(`nav [aria-label="${name}"]`).click()
    await launcher.click('Saves')
    await press(page, 'Instance use independent saves folder')
    await launcher.see('All worlds of this game move')
    await press(page, 'OK')
    await page.waitForSelector('[aria-label="Instance use shared saves folder"]')
    await expect.poll(() => listRows(page)).toEqual(['Island'])
  }
  expect([first, second].map((path) => lstatSync(path).isSymbolicLink())).toEqual([true, true])

  // A game that no longer uses the shared folder can still enable single worlds from it.
  await press(page, 'Instance use shared saves folder')
  await launcher.see('The worlds stay in the shared folder')
  await press(page, 'OK')
  // The enabled world appears as a new entry in the game's list.
  await launcher.see('Unselected Saves')
  await page.locator('#left-pane [aria-label="Island"]').click()
  await press(page, 'Enable')
  await expect.poll(() => existsSync(join(second, 'Island/level.dat'))).toBe(true)
  await press(page, 'Disable')
  await expect.poll(() => readdirSync(second)).toEqual([])
  expect(existsSync(join(first, 'Island/level.dat'))).toBe(true)

  for (const [name, lastPlayed] of [
    ['Beach', 1],
    ['Cave', 3],
    ['Attic', 2],
  ] as const)
    createWorld(join(second, name), lastPlayed)
  await expect.poll(() => listRows(page)).toEqual(['Cave', 'Attic', 'Beach', 'Island'])
  await press(page, 'Filter')
  await press(page, 'Sort by alphabet (ascending)')
  await expect.poll(() => listRows(page)).toEqual(['Attic', 'Beach', 'Cave', 'Island'])
  // The dialog lists all worlds that are deleted with the game, including those of its server. Shared worlds are kept.
  for (const world of ['server/world', 'world-backup']) createWorld(join(second, '..', world), 0)
  await page.locator('nav [aria-label="Castle"]').click({ button: 'right' })
  await page.locator('.v-menu ::-p-text(Delete Game)').click()
  await launcher.see('Worlds that are deleted with it: 5 (Attic, Beach, Cave, server/world, world-backup)')
})
