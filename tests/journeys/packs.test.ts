/*
 * Adds, sorts, disables and deletes packs on the page, and compares the rows with the options file
 * that the game reads. For resource packs the two run in opposite directions: the top row is the
 * last entry of the file. The checks go both ways, since the test also writes the file itself and
 * expects the rows to follow. For shader packs the file holds a single choice. The page and the
 * files change with a delay, so nearly all checks are polls.
 */
import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import type { Display } from '../driver/display.ts'
import type { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import { listRows, press } from '../driver/rows.ts'
import { canLinkFolders } from '../support/conditions.ts'
import { createArchive } from '../support/createArchive.ts'

/** Creates a resource pack or shader pack with a single file, as a zip archive and as a folder of the same name. */
async function makePack(home: Home, name: string, file: string, content: string) {
  // The file may lie in a subfolder, as with shaders/final.fsh, so the parent of the file is
  // created and not just the folder of the pack.
  mkdirSync(dirname(home.path(name, file)), { recursive: true })
  writeFileSync(home.path(name, file), content)
  writeFileSync(home.path(`${name}.zip`), await createArchive({ [file]: content }))
  return { folder: home.path(name), zip: home.path(`${name}.zip`) }
}

/** Drags a row of the list onto another one, with real mouse events. */
async function drag(page: Page, display: Display, from: string, to: string) {
  // Converts the place of a row from page to screen coordinates, which xdotool needs. It takes a
  // point 100 pixels from the left edge and halfway down: with the window at 0, 0, a row at left 0
  // and top 120 with a height of 60 gives 100, 150.
  const getPlace = (name: string) =>
    page.$eval(`#left-pane [aria-label="${name}"]`, (row) => {
      const { left, top, height } = row.getBoundingClientRect()
      return [Math.round(screenX + left + 100), Math.round(screenY + top + height / 2)]
    })
  // The target is measured before the button goes down, as rows may shift once a drag has begun.
  const [x, y] = await getPlace(to)
  await display.xdotool('mousemove', ...(await getPlace(from)), 'mousedown', 1)
  // A browser starts a drag only when the pointer moves with the button held. For a target at
  // height 150, the pointer passes 170 and 160 before it stops at 150, with pauses in which the
  // page can react.
  for (const offset of [20, 10, 0]) await display.xdotool('mousemove', '--sync', x!, y! + offset, 'sleep', 0.1)
  await display.xdotool('mouseup', 1)
}

journey('the game gets its resource packs in the order that the player gives them', async ({ home, display, start }) => {
  // The description differs for each pack, so seeing "Calm colours" shows that the page has read
  // the pack itself and not just its name.
  const describe = (description: string) => JSON.stringify({ pack: { pack_format: 15, description } })
  const pack = (name: string) => makePack(home, name, 'pack.mcmeta', describe(`${name} colours`))
  const [bright, calmPack, dark] = [await pack('Bright'), await pack('Calm'), await pack('Dark')]
  await home.skipSetup({ locale: 'en' })
  // A dropped folder is not copied, but linked.
  const calm = canLinkFolders ? calmPack.folder : calmPack.zip
  const calmName = basename(calm)
  const launcher = await start()
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
  const folder = join(home.games, 'instances/Minecraft')
  // The result is undefined while the file has no such line. If the file does not exist yet, the
  // read throws, which a poll treats as a reason to try again.
  const readOrder = () => /^resourcePacks:(.*)$/m.exec(readFileSync(join(folder, 'options.txt'), 'utf8'))?.[1]

  await launcher.click('Resources')
  await launcher.see("Drop Resource Pack's folder/zip here to import.")
  await launcher.drop(bright.zip, calm)
  await expect.poll(() => listRows(page)).toEqual(['Bright.zip', calmName])
  await launcher.see('Calm colours')
  await launcher.drop(dark.zip)
  // A new pack goes to the top of the list, above the two that were dropped together.
  await expect.poll(() => listRows(page)).toEqual(['Dark.zip', 'Bright.zip', calmName])
  // The file holds the rows from bottom to top: Dark, Bright and Calm on the page become Calm,
  // Bright and Dark here.
  await expect.poll(readOrder).toBe(`["file/${calmName}","file/Bright.zip","file/Dark.zip"]`)

  // The drag uses screen coordinates, so the window first has to be in a place where its right
  // edge is within 1280 pixels.
  await expect.poll(() => page.evaluate(() => screenX + outerWidth)).toBeLessThan(1280)
  // Dropping the top row on the bottom one puts it below that row, which makes it the first entry
  // of the file.
  await drag(page, display, 'Dark.zip', calmName)
  await expect.poll(() => listRows(page)).toEqual(['Bright.zip', calmName, 'Dark.zip'])
  await expect.poll(readOrder).toBe(`["file/Dark.zip","file/${calmName}","file/Bright.zip"]`)

  // The focus stays on the row that was moved by keyboard.
  await page.focus('#left-pane [aria-label="Dark.zip"]')
  // The key stays down for the whole loop, as the arrows move a row only in combination with it.
  await page.keyboard.down('Alt')
  // Each pair is a key and the index expected after it. The row starts at 2, climbs to 1 and 0,
  // and returns to 1 and 2.
  for (const [key, place] of [
    ['ArrowUp', 1],
    ['ArrowUp', 0],
    ['ArrowDown', 1],
    ['ArrowDown', 2],
  ] as const) {
    await page.keyboard.press(key)
    await expect.poll(async () => (await listRows(page)).indexOf('Dark.zip')).toBe(place)
    // The expected text is built from the current rows, reversed, so it holds for each place
    // without being spelled out.
    await expect.poll(readOrder).toBe(JSON.stringify((await listRows(page)).reverse().map((name) => `file/${name}`)))
    await expect.poll(() => page.evaluate(() => document.activeElement!.getAttribute('aria-label'))).toBe('Dark.zip')
  }
  await page.keyboard.up('Alt')

  await page.locator('#left-pane [aria-label="Bright.zip"]').click()
  // Disabling moves the pack to the unselected ones but keeps it chosen on the page, so the
  // deletion that follows applies to it.
  await press(page, 'Disable')
  await launcher.see('Unselected Resource Packs')
  await press(page, 'Delete')
  await expect.poll(() => listRows(page)).toEqual([calmName, 'Dark.zip'])
  await expect.poll(() => existsSync(join(folder, 'resourcepacks/Bright.zip'))).toBe(false)
  await expect.poll(readOrder).toBe(`["file/Dark.zip","file/${calmName}"]`)

  // The game itself may change the order of the packs too.
  writeFileSync(join(folder, 'options.txt'), `resourcePacks:["vanilla","file/${calmName}"]\n`)
  // The entry "vanilla" appears as Minecraft. Calm comes last in the file and therefore first
  // here, while Dark is no longer in the file and follows after the selected packs.
  await expect.poll(() => listRows(page)).toEqual([calmName, 'Minecraft', 'Dark.zip'])

  // An incomplete zip archive is refused when it is dropped. One that is already in the folder can be deleted.
  writeFileSync(home.path('Half.zip'), readFileSync(bright.zip).subarray(0, -30))
  // A zip archive ends with a record of at least 22 bytes, by which readers find the contents.
  // Cutting 30 bytes removes it.
  await launcher.drop(home.path('Half.zip'))
  await launcher.see('Not added. This page cannot use it')
  expect(existsSync(join(folder, 'resourcepacks/Half.zip'))).toBe(false)
  // Copying the file straight into the folder goes around the check on dropping, as a player could
  // do with a file manager.
  copyFileSync(home.path('Half.zip'), join(folder, 'resourcepacks/Half.zip'))
  writeFileSync(join(folder, 'options.txt'), 'resourcePacks:["vanilla","file/Half.zip"]\n')
  await page.locator('#left-pane [aria-label="Half.zip"]').click()
  await press(page, 'Delete')
  // Only Minecraft is still selected, as the test left Calm and Dark out of the file. They remain
  // in the list below it.
  await expect.poll(() => listRows(page)).toEqual(['Minecraft', calmName, 'Dark.zip'])
  await expect.poll(() => existsSync(join(folder, 'resourcepacks/Half.zip'))).toBe(false)
})

journey('the game gets the shader pack that the player chooses', async ({ home, start }) => {
  const pack = (name: string) => makePack(home, name, 'shaders/final.fsh', 'void main() {}')
  // The umlaut in the second name has to survive both in the list and in the options file, which
  // is read as UTF-8.
  const [shine, dusk] = [await pack('Shine'), await pack('Dämmerung')]
  await home.skipSetup({ locale: 'en' })
  const launcher = await start()
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
  const folder = join(home.games, 'instances/Minecraft')
  const readChoice = () => readFileSync(join(folder, 'optionsshaders.txt'), 'utf8').trim()

  await launcher.click('Shader packs')
  await launcher.see('Drop a shader pack')
  await launcher.drop(shine.zip)
  await expect.poll(() => listRows(page)).toEqual(['Shine.zip'])
  // A dropped pack is chosen at once, even though no shader mod is there to use it.
  await expect.poll(readChoice).toBe('shaderPack=Shine.zip')
  await launcher.see('No Shader Mod Installed')

  await launcher.drop(dusk.zip)
  await expect.poll(readChoice).toBe('shaderPack=Dämmerung.zip')
  // The chosen pack stands at the top. The earlier one stays in the list, but is no longer in the
  // file, which has room for one.
  await expect.poll(() => listRows(page)).toEqual(['Dämmerung.zip', 'Shine.zip'])
  await page.locator('#left-pane [aria-label="Shine.zip"]').click()
  await press(page, 'Enable')
  await launcher.see('You cannot use shader without a shader mod')
  // The choice is expected in the file only after this step, as enabling a pack first brings up
  // the question about the missing shader mod.
  await press(page, 'Skip for now')
  await expect.poll(readChoice).toBe('shaderPack=Shine.zip')
  await press(page, 'Disable')
  // Disabling empties the value but keeps the line, so the file says explicitly that no pack is
  // chosen.
  await expect.poll(readChoice).toBe('shaderPack=')
})
