/*
 * Gives a theme a colour and a song, exports it, and imports it into a second home that has a
 * theme of its own. The archive is what passes between the two homes, whose launchers share one
 * display. The look is read from the page each time, after the import, after a restart, and after
 * the imported theme is deleted, when the friend's own one has to return.
 */
import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import { answerFileDialogs } from '../driver/answerFileDialogs.ts'
import { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import { Launcher } from '../driver/Launcher.ts'
import { press } from '../driver/rows.ts'
import { click } from '../driver/versionPickers.ts'

/** Sets a colour of the theme by script, as tests cannot use the system's colour picker. */
const paint = (page: Page, name: string, color: string) =>
  page
    .locator(`::-p-xpath(//label[contains(., "${name}")]//input)`)
    .waitHandle()
    .then((input) =>
      input.evaluate((element, value) => {
        Object.assign(element, { value })
        // A value set by script raises no event, so the page would not notice the new colour
        // without this one.
        element.dispatchEvent(new Event('input'))
      }, color),
    )

const getLook = (page: Page) =>
  page.$eval('.v-application', (app) => ({
    isDark: app.classList.contains('v-theme--dark'),
    color: getComputedStyle(app).getPropertyValue('--v-theme-primary'),
    songs: [...document.querySelectorAll('[aria-label="Background Music"] .v-list-item-title')].map(({ textContent }) => textContent),
  }))

journey('a theme looks and sounds the same at a friend, and the own one is still there', async ({ home, display, start }) => {
  const friend = await Home.create()
  try {
    const [song, archive] = [home.path('song.wav'), home.path('From Alex.xtheme')]
    // Just the beginning of a WAV header without any sound, as the test looks at the song's title
    // and not at its playback.
    await writeFile(song, 'RIFF    WAVEfmt ')
    await home.skipSetup({ locale: 'en', theme: 'dark' })
    const page = await (await start()).page()
    await click(page, 'link', 'Global Settings')
    await paint(page, 'Main Color', '#123456')
    await answerFileDialogs(page, song)
    await press(page, 'Select Music')
    // The page holds the colour as decimal parts: #123456 is 0x12, 0x34 and 0x56, thus 18, 52 and
    // 86.
    const look = { isDark: true, color: '18,52,86', songs: ['song.wav'] }
    await expect.poll(() => getLook(page)).toEqual(look)
    await answerFileDialogs(page, archive)
    await press(page, 'Export Theme')
    await expect.poll(() => existsSync(archive)).toBe(true)

    await friend.skipSetup({ locale: 'en', theme: 'light' })
    const startFriend = () => Launcher.start({ home: friend, display: display.name })
    const first = await startFriend()
    const theirs = await first.page()
    await click(theirs, 'link', 'Global Settings')
    await paint(theirs, 'Main Color', '#abcdef')
    // The friend's own theme has to be on disk before the import, as the test returns to it later.
    await expect.poll(() => existsSync(friend.path('.config/tarq/themes/default.json'))).toBe(true)
    await answerFileDialogs(theirs, archive)
    await press(theirs, 'Import Theme')
    await expect.poll(() => getLook(theirs)).toEqual(look)
    await first.quit()

    const second = await startFriend()
    const again = await second.page()
    await click(again, 'link', 'Global Settings')
    await expect.poll(() => getLook(again)).toEqual(look)
    await click(again, 'combobox', 'Saved Themes')
    await click(again, 'option', 'Standard')
    // #abcdef in decimal parts. The empty list shows that the imported song does not stay behind
    // when the theme changes.
    const own = { isDark: false, color: '171,205,239', songs: [] }
    await expect.poll(() => getLook(again)).toEqual(own)
    await click(again, 'combobox', 'Saved Themes')
    await click(again, 'option', 'From Alex')
    await press(again, 'Delete From Alex')
    await again.locator('.v-dialog .v-card-actions ::-p-text(Delete)').click()
    // The deleted theme was the chosen one, so the launcher has to fall back to the friend's own.
    await expect.poll(() => getLook(again)).toEqual(own)
    expect(existsSync(friend.path('.config/tarq/themes/From Alex.json'))).toBe(false)
    await second.quit()
  } finally {
    await friend.remove()
  }
})
