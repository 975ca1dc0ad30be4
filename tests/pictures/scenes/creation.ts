/*
 * Describes how to bring up each picture of the creation and import dialogs. Every scene opens its
 * dialog itself, so it does not depend on the picture taken before it, and the stage is left as it
 * should be photographed.
 */
import { answerFileDialogs } from '../../driver/answerFileDialogs.ts'
import type { Scenes } from '../Stage.ts'

/** Pictures of the dialogs for creating and importing games. */
export const creationScenes: Scenes = {
  async create(stage) {
    await stage.openDialog('add-instance-dialog')
  },
  async 'create-2'(stage) {
    await stage.openDialog('add-instance-dialog')
    // The browser limits the offset to the largest possible one, so passing the full height always
    // ends at the bottom.
    await stage.page.$eval('.v-dialog .content', (content) => content.scrollTo(0, content.scrollHeight))
  },
  async 'create-version'(stage) {
    await stage.openDialog('add-instance-dialog')
    await stage.click('.v-dialog ::-p-aria([name="Minecraft"])')
  },
  async 'create-loader'(stage) {
    await stage.openDialog('add-instance-dialog')
    await stage.click('.v-dialog ::-p-aria([name="Fabric"])')
  },
  async 'create-modpack-menu'(stage) {
    await stage.openDialog('add-instance-dialog')
    // The menu opens on hover, not on a click. The button's name is translated, as the tour runs
    // in any language.
    await stage.page.locator(`.v-dialog ::-p-aria([name="${stage.t('importModpack.name')}"])`).hover()
    await stage.page.waitForSelector('.v-menu .v-list-item')
  },
  async 'create-templates'(stage) {
    await stage.openDialog('add-instance-dialog')
    await stage.page.locator(`.v-dialog ::-p-aria([name="${stage.t('importModpack.name')}"])`).hover()
    await stage.click('.v-menu .v-list-item')
  },
  async 'create-of-modpack'(stage) {
    await stage.openDialog('add-instance-dialog', { format: 'modpack', path: stage.backstage.home.path('Deep Caves.mrpack') })
    await stage.settle(1000)
    await stage.page.$eval('.v-dialog .content', (content) => content.scrollTo(0, content.scrollHeight))
  },
  async 'create-of-dropped'(stage) {
    await stage.openDialog('HomeDropModpackDialog', stage.backstage.home.path('Deep Caves.mrpack'))
  },
  async import(stage) {
    await stage.openDialog('migrate-wizard')
  },
  async 'import-found'(stage) {
    await stage.openDialog('migrate-wizard')
    // The answer is registered before the click, so that it is ready when the clicked entry asks
    // for a folder.
    await answerFileDialogs(stage.page, stage.backstage.home.path('.minecraft'))
    await stage.click('.v-dialog .v-list-item:nth-of-type(4)')
  },
}
