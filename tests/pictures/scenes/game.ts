/*
 * Walks through a game's home page, its menus, logs and settings, and then through the user's own
 * page. The scenes build on each other: a selected game, an open page and even unsaved edits carry
 * over to the following scenes. Moving or removing one can therefore break those after it.
 */
import type { Scenes } from '../Stage.ts'

/**
 * The second section of the settings page. The scenes use it both to scroll there and to find the
 * controls inside it.
 */
const VERSIONS = '.settings > section:nth-of-type(2)'

/** Pictures of a game's page and settings, and of the user's own page. */
export const gameScenes: Scenes = {
  async home(stage) {
    await stage.selectGame('Castle')
    await stage.go('/home')
  },
  async 'home-not-installed'(stage) {
    await stage.selectGame('Village')
    await stage.go('/home')
  },
  async 'game-menu'(stage) {
    await stage.openMenuOf('nav [aria-label="Castle"]')
  },
  async 'game-delete'(stage) {
    // The dialog is only opened and never confirmed, so "Castle" remains for later scenes that
    // launch it.
    await stage.openDialog('delete-instance', { name: 'Castle', path: '/games/Castle' })
  },
  async 'game-folder'(stage) {
    await stage.openMenuOf('nav [aria-label="Old ones"]')
    await stage.click('.v-menu .v-list-item')
  },
  async 'game-logs'(stage) {
    await stage.selectGame('Island')
    await stage.openDialog('log')
    await stage.click('.v-dialog .v-list-item')
  },
  async 'game-crashes'(stage) {
    await stage.openDialog('log')
    await stage.click('.v-dialog [role=tab]:last-of-type')
    // The second click chooses an entry in the list of the tab that the first one opened.
    await stage.click('.v-dialog .v-list-item')
  },
  async 'game-choose-version'(stage) {
    await stage.openDialog('choose-version', await stage.getGame())
  },
  async 'game-settings'(stage) {
    await stage.selectGame('Island')
    await stage.go('/base-setting')
  },
  async 'game-settings-icon'(stage) {
    // Continues on the settings page of "Island" that 'game-settings' opened, as do the scenes up
    // to 'game-settings-shared-file'.
    await stage.click('#instance-icon')
  },
  async 'game-settings-versions'(stage) {
    await stage.click(`${VERSIONS} [aria-expanded]`)
    await stage.scrollTo(VERSIONS)
  },
  async 'game-settings-java'(stage) {
    await stage.scrollTo('.settings > section:nth-of-type(3)')
  },
  async 'game-settings-java-2'(stage) {
    // These edits stay unsaved until 'game-settings-shared-file' resets them, so the scenes in
    // between must not leave the page.
    await stage.pressText('java.memoryManual', '.settings')
    await stage.press('add', '.settings')
    await stage.scrollTo('.settings > section:nth-of-type(3) > :nth-child(4)')
  },
  async 'game-settings-launch'(stage) {
    await stage.scrollTo('.settings > section:nth-of-type(4)')
  },
  async 'game-settings-launch-2'(stage) {
    await stage.scrollTo('.settings > section:nth-of-type(4) > :nth-child(3)')
  },
  async 'game-settings-lost-mods'(stage) {
    // The entry for Fabric is in the section that 'game-settings-versions' expanded.
    await stage.click(`${VERSIONS} [aria-label="Fabric"]`)
    await stage.click('.v-menu .v-list-item')
  },
  async 'game-settings-shared-file'(stage) {
    // The changes have to be reset first, as the page cannot be left with unsaved changes.
    await stage.press('modified.reset', '.unsaved')
    await stage.click('.settings > section:nth-of-type(4) [role=checkbox]')
  },
  async me(stage) {
    // The previous scene ends on the settings page with a checkbox just clicked. Reloading
    // discards the state held by the page before going elsewhere.
    await stage.reload()
    await stage.go('/me')
  },
  async 'me-games'(stage) {
    await stage.scrollTo('#my-stuff-header')
  },
  async 'me-menu'(stage) {
    await stage.click('#my-stuff-header button')
  },
  async 'me-versions'(stage) {
    await stage.click('#my-stuff-header button')
    await stage.click('.v-menu .v-list-item:nth-of-type(2)')
  },
  async 'me-versions-delete'(stage) {
    // Needs the list of versions that 'me-versions' opened, as does the repair picture after it.
    await stage.press('localVersion.delete')
  },
  async 'me-versions-repair'(stage) {
    await stage.click('td .v-btn:nth-of-type(2)')
  },
  async 'me-modpacks'(stage) {
    await stage.click('#my-stuff-header button')
    await stage.click('.v-menu .v-list-item:nth-of-type(3)')
  },
  async 'me-modpacks-delete'(stage) {
    await stage.press('modpack.delete.title')
  },
}
