/*
 * Runs one journey in which a scripted game writes ten thousand lines, a warning on stderr and a
 * last word, then exits with 1. The log window must show the warning and the end of the output,
 * and a theme change made there must reach the main window.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { createScriptedGame } from '../driver/scriptedGame.ts'

journey('a window shows what a game writes, to its last word, in the colours of the other windows', async ({ home, start }) => {
  await home.skipSetup({ theme: 'dark' })
  // An imported theme sets dark or light itself, until the user chooses one.
  await mkdir(join(home.data, 'themes'))
  await writeFile(join(home.data, 'themes/default.json'), JSON.stringify({ name: 'default', settings: { dark: true } }))
  const launcher = await start()
  const main = await launcher.page()
  const { request, goOn } = await createScriptedGame(
    home,
    `seq -f "[12:00:00] [main/INFO]: Line %g" 10000
    echo "[12:00:01] [main/WARN]: Low memory" >&2
    printf "Killed"
    exit 1`,
  )
  await launcher.call('LaunchService', 'launch', { ...request, showLog: true })

  const page = await launcher.page(/logger\.html/)
  await goOn()
  const read = () => page.$eval('body', (body) => body.innerText)
  await expect.poll(read).toContain('Warning  main Low memory')
  // `printf` writes no newline after `Killed`, so this passes only if an unfinished last line is
  // shown too.
  await expect.poll(read).toContain('Line 10000\nKilled')

  await page.locator('::-p-text(dark_mode)').click()
  await expect.poll(() => main.$eval('.v-application', (app) => app.className)).toContain('v-theme--light')
})
