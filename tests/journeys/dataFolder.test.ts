/*
 * Checks that what the launcher keeps on disk survives a kill and a move. The first journey kills
 * the launcher around the moment it saves and reads the settings file afterwards. The second moves
 * the game data through the settings page, where a folder that is not empty and a running game
 * each stand in the way first, and then follows the restarted launcher through its files and log.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect } from 'vitest'
import { answerFileDialogs } from '../driver/answerFileDialogs.ts'
import { journey } from '../driver/journey.ts'
import { press } from '../driver/rows.ts'
import { createScriptedGame } from '../driver/scriptedGame.ts'
import { click } from '../driver/versionPickers.ts'

journey('a launcher that is killed while it saves finds whole settings at the next start', async ({ home, start }) => {
  await home.skipSetup({ locale: 'en', maxSockets: 10 })
  // The second round starts from whatever the first one left on disk.
  for (const value of [11, 12]) {
    const launcher = await start()
    const page = await launcher.page()
    await page.evaluate(async (maxSockets) => {
      const settings = await (window as any).serviceChannels.open('BaseService').call('getSettings')
      settings.maxSocketsSet(maxSockets)
    }, value)
    // The launcher is killed about when it saves the settings, one second after their last change.
    await sleep(1000 + Math.random() * 20)
    await launcher.kill()
    const { maxSockets } = await home.readJson('setting.json')
    // A kill may come before the save, so older values are fine too: 10 or 11 in the first round,
    // and 10, 11 or 12 in the second.
    expect([10, 11, 12].filter((each) => each <= value)).toContain(maxSockets)
  }
})

journey('the game data moves to another folder, and the launcher goes on there', async ({ home, start }) => {
  await home.skipSetup({ locale: 'en' })
  await mkdir(join(home.games, 'instances', 'mine'), { recursive: true })
  await writeFile(join(home.games, 'instances', 'mine', 'options.txt'), 'fov:1')
  const launcher = await start()
  const page = await launcher.page()
  const destination = home.path('new place')
  const { request, goOn } = await createScriptedGame(home, 'exit 0')
  await launcher.call('LaunchService', 'launch', request)

  await click(page, 'link', 'Global Settings')
  // Typed shortly before the move, to show that the exit does not lose a setting just changed.
  await launcher.fill('JVM Options', '-Dof=all')
  await press(page, 'Browse')
  const choose = async (folder: string) => {
    // The answer must be ready before the click that opens the dialog.
    await answerFileDialogs(page, folder)
    await click(page, 'textbox', 'Select Root Directory')
  }
  await choose(home.folder)
  await launcher.see('This folder is not empty')
  await choose(destination)
  await press(page, 'Apply Setting')
  await launcher.see('A game is running')
  await goOn()
  // The move is refused while a game runs, so the second try waits until the launcher has noticed
  // its end.
  await expect.poll(() => launcher.call('LaunchService', 'getProcesses')).toEqual([])
  await press(page, 'Apply Setting')
  expect(await launcher.exited()).toBe(0)
  expect(await home.readJson('setting.json')).toMatchObject({ globalVmOptions: ['-Dof=all'] })
  // This is polled because the first process has already exited, and its successor may still be at
  // work.
  await expect.poll(() => readFile(join(home.data, 'root'), 'utf8')).toBe(destination)
  expect(await readFile(join(destination, 'instances', 'mine', 'options.txt'), 'utf8')).toBe('fov:1')
  expect(await readdir(home.games)).not.toContain('instances')
  const log = () => readFile(join(home.data, 'logs', 'main.log'), 'utf8')
  await expect.poll(log).toContain('App booted')
  expect(await log()).toMatch(/^\[INFO\] \[[^\]]+\] \[App\] Move .* -> /m)
})
