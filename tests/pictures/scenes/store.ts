/*
 * Shows the store's list, two projects opened from it, and the dialogs for installing and for
 * opening a link.
 */
import type { Scenes, Stage } from '../Stage.ts'

/**
 * Finds the project by its exact title among the results, then waits for its header and gives the
 * rest of the page more time.
 */
const openProject = async (stage: Stage, title: string) => {
  await stage.go('/store')
  await stage.click(`#search-result [aria-label="${title}"]`)
  await stage.page.waitForSelector('.store .header')
  await stage.settle(1000)
}

export const storeScenes: Scenes = {
  async store(stage) {
    await stage.go('/store')
  },
  async 'store-explore'(stage) {
    await stage.scrollTo('#search-result')
  },
  async 'store-modrinth'(stage) {
    await openProject(stage, 'Sky Islands')
    await stage.scrollTo('.store .header')
  },
  async 'store-install'(stage) {
    // Works on the project that 'store-modrinth' opened, as does the next scene.
    await stage.press('install', '.store .header')
  },
  async 'store-install-version'(stage) {
    await stage.press('install', '.store .header')
    await stage.click('.v-dialog .v-virtual-scroll .v-list-item')
  },
  async 'store-ftb'(stage) {
    await openProject(stage, 'Quest Book')
    await stage.scrollTo('.store .rest')
  },
  async 'store-link'(stage) {
    await stage.openDialog('open-link', 'https://islands.example/news')
  },
}
