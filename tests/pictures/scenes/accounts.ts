/*
 * Scenes for the account menu and its dialogs, each a function that brings the window to the state
 * of one picture. Only the first goes to /home. The others start from the avatar or open a dialog
 * directly, so they need a window in which the avatar can be clicked.
 */
import type { Scenes, Stage } from '../Stage.ts'

/**
 * The entry for adding an account exists inside the menu, so the avatar has to be clicked first.
 */
const openForm = async (stage: Stage) => {
  await stage.click('#user-avatar')
  await stage.pressText('userAccount.add', '.v-menu')
}

export const accountScenes: Scenes = {
  async account(stage) {
    await stage.go('/home')
    await stage.click('#user-avatar')
  },
  async 'account-remove'(stage) {
    await stage.click('#user-avatar')
    await stage.press('userAccount.removeTitle', '.v-menu')
  },
  async 'account-sign-in'(stage) {
    await openForm(stage)
  },
  async 'account-servers'(stage) {
    await openForm(stage)
    await stage.click('.v-menu .v-select')
  },
  async 'account-add-server'(stage) {
    await openForm(stage)
    // Opens the list of servers, which holds the entry pressed next.
    await stage.click('.v-menu .v-select')
    await stage.pressText('userService.add', '.v-select__content')
  },
  // Presses the login button with nothing filled in.
  async 'account-incomplete'(stage) {
    await openForm(stage)
    await stage.press('login.login', '.v-menu')
  },
  async 'account-expired'(stage) {
    await stage.click('#user-avatar')
    await stage.click('.v-menu .v-list-item ::-p-text(Robin)')
    await stage.press('user.refreshAccount', '.v-menu')
    // The alert appears only after the refresh was tried, so the picture has to wait for it.
    await stage.page.waitForSelector('.v-menu .v-alert')
  },
  async 'account-skin'(stage) {
    await stage.click('#user-avatar')
    await stage.settle(1000)
  },
  async 'account-skin-capes'(stage) {
    await stage.click('#user-avatar')
    await stage.press('userCape.changeTitle', '.v-menu')
  },
  async 'account-skin-link'(stage) {
    await stage.click('#user-avatar')
    await stage.press('userSkin.importLink', '.v-menu')
  },
  async 'account-modrinth'(stage) {
    await stage.openDialog('modrinth-login')
  },
  async 'account-collection'(stage) {
    await stage.openDialog('collection', undefined)
  },
}
