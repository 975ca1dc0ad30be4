import type { Scenes, Stage } from '../Stage.ts'

/**
 * Opens a project in a list and waits for its description.
 * @param place 0 for Modrinth's row with this name, 1 for CurseForge's
 */
async function open(stage: Stage, list: string, name: string, place: number) {
  await stage.page.waitForFunction((selector) => document.querySelectorAll(selector).length === 2, {}, `${list} [aria-label="${name}"]`)
  await (await stage.page.$$(`${list} [aria-label="${name}"]`))[place]!.click()
  await stage.page.waitForSelector('.foreign')
  await stage.settle(1000)
}

async function openMod(stage: Stage, place: number) {
  await stage.selectGame('Island')
  await stage.go('/mods')
  await stage.click(`main ::-p-aria([name="${stage.t('search.market')}"][role="tab"])`)
  await open(stage, '#left-pane', 'WindmillsAndWatermills', place)
}

async function openModpack(stage: Stage, place: number) {
  await stage.go('/store')
  await open(stage, '#search-result', 'Old Roads', place)
  await stage.scrollTo('.foreign')
}

/** Pictures of long project descriptions, with all kinds of markup that the markets allow. */
export const textScenes: Scenes = {
  'texts-modrinth': (stage) => openMod(stage, 0),
  'texts-modrinth-2': (stage) => stage.scrollTo('.foreign'),
  'texts-modrinth-3': (stage) => stage.scrollTo('.foreign pre'),
  'texts-curseforge': (stage) => openMod(stage, 1),
  'texts-curseforge-2': (stage) => stage.scrollTo('.foreign'),
  'texts-curseforge-3': (stage) => stage.scrollTo('.foreign pre'),
  'texts-store-modrinth': (stage) => openModpack(stage, 0),
  'texts-store-curseforge': (stage) => openModpack(stage, 1),
}
