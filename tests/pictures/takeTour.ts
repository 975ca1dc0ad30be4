/*
 * Runs the whole tour: it checks the requested names, starts a display and a simulated world, and
 * visits up to four launcher sessions one after the other. Each session has a fresh home, prepared
 * for its set of scenes, and is skipped if none of them was chosen. Within a session all scenes
 * share one stage and run in their declared order. The photographer saves an image for each scene
 * and collects its problems, and the accessibility report is written at the end from all sessions
 * together.
 */
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { startDisplay } from '../driver/display.ts'
import { Home } from '../driver/Home.ts'
import { Launcher } from '../driver/Launcher.ts'
import { World } from '../world/World.ts'
import { type Barrier, describeBarriers, findBarriers } from './findBarriers.ts'
import { furnishGames, furnishHome, furnishWorld, SERVICES } from './furnish.ts'
import { createTextJudge } from './judgeTexts.ts'
import { lookAtPage } from './lookAtPage.ts'
import { accountScenes } from './scenes/accounts.ts'
import { contentScenes } from './scenes/content.ts'
import { creationScenes } from './scenes/creation.ts'
import { emptyScenes, offlineScenes } from './scenes/empty.ts'
import { firstStartScenes } from './scenes/firstStart.ts'
import { gameScenes } from './scenes/game.ts'
import { launchScenes } from './scenes/launch.ts'
import { multiplayerScenes } from './scenes/multiplayer.ts'
import { settingScenes } from './scenes/settings.ts'
import { sharingScenes } from './scenes/sharing.ts'
import { storeScenes } from './scenes/store.ts'
import { textScenes } from './scenes/texts.ts'
import { type Scenes, Stage } from './Stage.ts'

/**
 * All scenes for the furnished launcher, in the order in which they are shown. Names must be
 * unique across the sets: a repeated one would replace the earlier scene, and the names also serve
 * as file names.
 */
const scenes: Scenes = {
  ...gameScenes,
  ...contentScenes,
  ...creationScenes,
  ...sharingScenes,
  ...multiplayerScenes,
  ...storeScenes,
  ...textScenes,
  ...accountScenes,
  ...settingScenes,
  ...launchScenes,
}

/**
 * The first word is the unit of selection: 'game-settings-java' belongs to `game`. Scenes that
 * build on each other share it, so they are chosen together.
 */
const getFirstWord = (name: string) => name.split('-')[0]!

/**
 * Takes a picture of every page, dialog and larger menu in one language, by default in the smallest window. Layout problems are
 * listed in a text file next to each picture, accessibility problems in `barriers.txt`.
 * @param wanted first words of the pictures' names; empty for all
 */
export async function takeTour(language: string, wanted: string[]) {
  const groups = [firstStartScenes, emptyScenes, offlineScenes, scenes].flatMap((each) => Object.keys(each).map(getFirstWord))
  const unknown = wanted.filter((word) => !groups.includes(word))
  // Thrown before anything is started, so a mistyped word leaves nothing to clean up.
  if (unknown.length) throw new Error(`No picture's name has the first word ${unknown.join(', ')}. There are: ${[...new Set(groups)].join(', ')}`)
  const { THEME = 'dark', SIZE = '800x600' } = process.env
  const [width, height] = SIZE.split('x').map(Number) as [number, number]
  // Only variables that are really set become part of the name, not the defaults: `de` without
  // any, `de-light` with `THEME=light`. Tours with different settings thus do not overwrite each
  // other.
  const folder = join(import.meta.dirname, '../../dist/pictures', [language, process.env.THEME, process.env.SIZE].filter(Boolean).join('-'))
  await mkdir(folder, { recursive: true })
  const barriers = new Map<string, Barrier[]>()
  const photograph = createPhotographer(language, folder, barriers)
  // Keeps the declared order, on which many scenes depend.
  const choose = (scenes: Scenes) => Object.entries(scenes).filter(([name]) => !wanted.length || wanted.includes(getFirstWord(name)))
  const display = await startDisplay('1920x1080')
  const world = await World.start()
  const services = await furnishWorld(world)
  const settings = { locale: language, theme: THEME, httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang', globalHideLauncher: false }

  /** Starts the launcher with these environment variables, takes pictures, and ends it. */
  async function visit(env: Record<string, string>, prepare: (home: Home) => Promise<unknown>, show: (stage: Stage) => Promise<unknown>) {
    // A new home for each visit keeps accounts, games and settings of one session out of the next.
    // It is removed even if the visit fails.
    const home = await Home.create()
    try {
      await prepare(home)
      const launcher = await Launcher.start({ home, display: display.name, world, env })
      await show(await Stage.open({ launcher, display: display.name, home, world, language, size: { width, height } }))
      await launcher.quit()
    } finally {
      await home.remove()
    }
  }
  async function play(stage: Stage, chosen: [string, Scenes[string]][]) {
    // One at a time, as the scenes share a stage and often continue from the one before.
    for (const [name, show] of chosen) await photograph(name, stage, show)
  }

  try {
    const [first, others] = [choose(firstStartScenes), choose(scenes)]
    if (first.length)
      await visit(
        {},
        (home) => home.configure(settings),
        (stage) => play(stage, first),
      )
    const [empty, offline] = [choose(emptyScenes), choose(offlineScenes)]
    if (empty.length)
      await visit(
        {},
        (home) => home.skipSetup(settings),
        (stage) => play(stage, empty),
      )
    // The launcher's proxy setting names a port on which nothing listens, so the launcher has no network connection.
    if (offline.length)
      await visit(
        {},
        (home) => home.skipSetup({ ...settings, httpProxy: 'http://127.0.0.1:9' }),
        (stage) => play(stage, offline),
      )
    if (others.length) {
      await visit(
        SERVICES,
        (home) => furnishHome(home, settings),
        async (stage) => {
          // Games are added through the running launcher, so this can happen only after the start,
          // unlike the preparation of the home.
          await furnishGames(stage.backstage.launcher, services)
          await play(stage, others)
        },
      )
    }
    await writeFile(join(folder, 'barriers.txt'), describeBarriers(barriers))
    console.log(`The pictures are in ${folder}.`)
  } finally {
    // Reached after a failure too, so that the world and the display do not outlive the tour.
    await world.close()
    await display.close()
  }
}

/**
 * Prepares the judge of texts once for the language and returns the function that takes a single
 * picture. That function adds to the shared `barriers`, which the caller writes out after the last
 * session.
 */
function createPhotographer(language: string, folder: string, barriers: Map<string, Barrier[]>) {
  const { isForeign, findEnglish } = createTextJudge(language)

  return async (name: string, stage: Stage, show: Scenes[string]) => {
    const file = join(folder, name)
    const notes: string[] = []
    // Remains the main stage if the scene returns none or fails, so there is something to
    // photograph in either case.
    let shown = stage
    // Notes are written only if there are any, so without this a picture whose problems are solved
    // would keep its old ones.
    await rm(`${file}.txt`, { force: true })
    try {
      await stage.clear()
      shown = (await show(stage)) ?? stage
      await shown.settle()
    } catch (error) {
      // A failed scene does not end the tour. The error becomes a note, and the picture shows how
      // far the scene got.
      notes.push(`not reached: ${error}`)
      console.log(`${name}: ${notes}`)
    }
    await shown.page.screenshot({ path: `${file}.png` })
    barriers.set(name, await findBarriers(shown.page))
    const { faults, texts } = await lookAtPage(shown.page)
    // Cut text is left out if the judge considers it foreign. All other kinds of faults are noted
    // whatever their text.
    for (const { kind, text } of faults) if (kind !== 'cut' || !isForeign(text)) notes.push(`${kind}: ${text}`)
    notes.push(...texts.flatMap(findEnglish))
    if (notes.length) await writeFile(`${file}.txt`, notes.map((note) => `${name}: ${note}\n`).join(''))
  }
}
