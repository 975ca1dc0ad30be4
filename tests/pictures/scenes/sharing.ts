/*
 * Opens the dialogs for exporting, for servers and for sharing, with a second picture where a
 * dialog has more below or another choice. Except for sharing, each dialog receives the game from
 * `getGame`.
 */
import type { Scenes } from '../Stage.ts'

/** Pictures of the dialogs for exporting modpacks and servers, and for sharing with friends. */
export const sharingScenes: Scenes = {
  async export(stage) {
    // Selected only here; the following scenes take the selection as it is.
    await stage.selectGame('Island')
    await stage.openDialog('export', await stage.getGame())
  },
  async 'export-2'(stage) {
    await stage.openDialog('export', await stage.getGame())
    await stage.page.$eval('.v-dialog .content', (content) => content.scrollTo(0, content.scrollHeight))
  },
  async 'server-export'(stage) {
    await stage.openDialog('export-server', await stage.getGame())
  },
  async 'server-export-upload'(stage) {
    await stage.openDialog('export-server', await stage.getGame())
    await stage.click('.v-dialog .v-radio:nth-of-type(2)')
  },
  async 'server-launch'(stage) {
    await stage.openDialog('launch-server', await stage.getGame())
  },
  async 'server-launch-2'(stage) {
    await stage.openDialog('launch-server', await stage.getGame())
    await stage.page.$eval('.v-dialog .v-card-text', (content) => content.scrollTo(0, content.scrollHeight))
  },
  async share(stage) {
    await stage.openDialog('share-instance')
  },
}
