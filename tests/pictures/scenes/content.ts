/*
 * Scenes for the lists of mods, saves, resource packs and shader packs, covering details, menus,
 * searches and market offers. Many of them don't choose a game or page themselves but build on
 * what an earlier scene has set up: mods selects Island and opens /mods, and mods-detail then just
 * clicks an entry. Their order therefore matters, and a scene that switches the game or the tab
 * affects those after it until one switches back.
 */
import type { Scenes, Stage } from '../Stage.ts'

/**
 * Finds an entry by its exact label. The names belong to the content, so they are the same in
 * every language.
 */
const open = (stage: Stage, name: string) => stage.click(`#left-pane [aria-label="${name}"]`)
/**
 * Tabs are found by their accessible name, which depends on the language, so the key is translated
 * first.
 */
const openTab = (stage: Stage, key: string) => stage.click(`main ::-p-aria([name="${stage.t(key)}"][role="tab"])`)
const openSearch = (stage: Stage) => stage.click('#search-text-field')

/** Pictures of the pages for mods, packs and worlds, with the markets' offers. */
export const contentScenes: Scenes = {
  async mods(stage) {
    await stage.selectGame('Island')
    await stage.go('/mods')
  },
  async 'mods-detail'(stage) {
    await open(stage, 'Better Boats')
  },
  async 'mods-menu'(stage) {
    await stage.openMenuOf('#left-pane [aria-label="Better Boats"]')
  },
  async 'mods-delete'(stage) {
    // Control+A selects the whole list, so that the menu opens for several mods. Control has to be
    // released again, or it would also apply to the clicks that follow.
    await stage.page.keyboard.down('Control')
    await stage.page.keyboard.press('a')
    await stage.page.keyboard.up('Control')
    await stage.openMenuOf('#left-pane [aria-label="Lanterns"]')
    // The entry for deleting is recognised by its error colour, set either on the entry itself or
    // on something within it.
    await stage.click('.v-menu .v-list-item.text-error, .v-menu .v-list-item:has(.text-error)')
  },
  async 'mods-duplicated'(stage) {
    await stage.openDialog('mod-duplicated')
  },
  async 'mods-incompatible'(stage) {
    await stage.openDialog('mod-incompatible')
  },
  async 'mods-search'(stage) {
    await openSearch(stage)
  },
  async 'mods-search-2'(stage) {
    await openSearch(stage)
    await stage.press('modInstall.checkUpgrade', '.v-menu')
    await stage.press('modInstall.checkDependencies', '.v-menu')
    // Brings the part of the menu around the divider into view.
    await stage.scrollTo('.v-menu .menu .v-divider')
  },
  async 'mods-upgrade'(stage) {
    await openSearch(stage)
    // The check comes first, as the upgrade acts on what it finds. The chip in the dialog shows
    // that the result has arrived.
    await stage.press('modInstall.checkUpgrade', '.v-menu')
    await stage.press('modInstall.upgrade', '.v-menu')
    await stage.page.waitForSelector('.v-dialog .v-chip')
  },
  async 'mods-market'(stage) {
    await openTab(stage, 'search.market')
  },
  async 'mods-market-search'(stage) {
    await openSearch(stage)
  },
  async 'mods-market-detail'(stage) {
    // Lanterns is looked up in whatever list is open, so the market tab has to be selected by
    // then.
    await open(stage, 'Lanterns')
    await stage.settle(1000)
  },
  async 'mods-market-detail-2'(stage) {
    // Scrolls within the details that mods-market-detail opened.
    await stage.scrollTo('#right-pane .columns')
  },
  async 'mods-market-source'(stage) {
    await stage.click('#default-source-button')
  },
  async 'mods-favorites'(stage) {
    await openTab(stage, 'search.favorate')
  },
  async 'mods-loader'(stage) {
    // Leaves Castle selected, which is why the scene for saves goes back to Island.
    await stage.selectGame('Castle')
    await stage.go('/mods')
    await openTab(stage, 'search.market')
    await open(stage, 'Windmills')
    await stage.press('modInstall.install', '#right-pane')
    await stage.page.waitForSelector('.v-dialog .v-list-item')
  },
  async saves(stage) {
    await stage.selectGame('Island')
    await stage.go('/save')
  },
  async 'saves-detail'(stage) {
    await open(stage, 'Java')
  },
  async 'saves-menu'(stage) {
    await stage.openMenuOf('#left-pane [aria-label="Java"]')
  },
  async 'saves-delete'(stage) {
    await open(stage, 'Java')
    // The button is in the right pane, so the save has to be open.
    await stage.press('delete.yes', '#right-pane')
  },
  async 'saves-shared'(stage) {
    await stage.press('save.independent')
  },
  async 'saves-market'(stage) {
    await openTab(stage, 'search.market')
    await open(stage, 'Harbour')
    await stage.settle(1000)
  },
  async 'saves-none'(stage) {
    await stage.selectGame('Castle')
    await stage.go('/save')
    // Returns from the market tab, which saves-market opened, to the local list.
    await openTab(stage, 'search.local')
  },
  async resourcepacks(stage) {
    await stage.selectGame('Island')
    await stage.go('/resourcepacks')
  },
  async 'resourcepacks-detail'(stage) {
    await open(stage, 'Bright.zip')
  },
  async 'resourcepacks-menu'(stage) {
    await stage.openMenuOf('#left-pane [aria-label="Bright.zip"]')
  },
  async 'resourcepacks-search'(stage) {
    await openSearch(stage)
  },
  async 'resourcepacks-market'(stage) {
    await openTab(stage, 'search.market')
    await open(stage, 'Stones')
    await stage.settle(1000)
  },
  async shaderpacks(stage) {
    // Selects no game, so it uses the one that is current, Island after resourcepacks.
    await stage.go('/shaderpacks')
  },
  async 'shaderpacks-enable'(stage) {
    await open(stage, 'Gloom.zip')
    await stage.press('enable', '#right-pane')
  },
  async 'shaderpacks-menu'(stage) {
    await stage.openMenuOf('#left-pane [aria-label="Gloom.zip"]')
  },
  async 'shaderpacks-market'(stage) {
    await openTab(stage, 'search.market')
    await open(stage, 'Shine')
    await stage.settle(1000)
  },
}
