/*
 * Starts the launcher twice with German settings and, the second time, collects the lines of text
 * that the page shows within three seconds. They must include a German word and none of a few
 * English ones.
 */
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'

journey('whoever reads German sees no English, from the first frame on', async ({ home, start }) => {
  await home.skipSetup({ locale: 'de' })
  const first = await start()
  await (await first.page()).waitForSelector('nav [aria-current]')
  await first.quit()

  // From the second start on, the page knows the language before the settings are loaded.
  const second = await start()
  const page = await second.page()
  const texts = await page.evaluate(async () => {
    const seen = new Set<string>()
    const end = performance.now() + 3000
    // Reads the text once per frame, so that a line shown only for a moment is caught too.
    while (performance.now() < end) {
      for (const line of document.body.innerText.split('\n')) seen.add(line.trim())
      await new Promise(requestAnimationFrame)
    }
    return [...seen]
  })
  expect(texts.join('\n')).toContain('Anmelden')
  expect(texts.filter((text) => /\b(Install|Launch|Log in|Saves|No Running Tasks|installed)\b/.test(text))).toEqual([])
})
