import { Stage, type Scenes } from '../Stage.ts'

const openMultiplayer = async (stage: Stage) => {
  await stage.page.evaluate(() => (window as any).windowController.openMultiplayerWindow())
  const window = await Stage.open(stage.backstage, /multiplayer\.html/)
  await window.raise()
  return window
}

/** What leaves this machine: modpacks, servers, and what friends share. */
export const sharingScenes: Scenes = {
  async 'export'(stage) {
    await stage.selectGame('Island')
    await stage.openDialog('export')
  },
  async 'export-2'(stage) {
    await stage.openDialog('export')
    await stage.page.$eval('.v-dialog .content', (content) => content.scrollTo(0, content.scrollHeight))
  },
  async 'server-export'(stage) {
    await stage.openDialog('export-server')
  },
  async 'server-export-upload'(stage) {
    await stage.openDialog('export-server')
    await stage.click('.v-dialog .v-radio:nth-of-type(2)')
  },
  async 'server-launch'(stage) {
    await stage.openDialog('launch-server')
  },
  async 'server-launch-2'(stage) {
    await stage.openDialog('launch-server')
    await stage.page.$eval('.v-dialog .v-card-text', (content) => content.scrollTo(0, content.scrollHeight))
  },
  async 'share'(stage) {
    await stage.openDialog('share-instance')
  },
  async 'share-download'(stage) {
    await stage.openDialog('share-instance', 'nobody')
  },
  async 'multiplayer'(stage) {
    return openMultiplayer(stage)
  },
  async 'multiplayer-menu'(stage) {
    const window = await openMultiplayer(stage)
    await window.click('#manual-connect-button')
    return window
  },
  async 'multiplayer-initiate'(stage) {
    const window = await openMultiplayer(stage)
    await window.page.keyboard.press('Escape')
    await window.openDialog('peer-initiate', undefined)
    return window
  },
  async 'multiplayer-initiate-2'(stage) {
    const window = await openMultiplayer(stage)
    await window.openDialog('peer-initiate', undefined)
    await window.press('multiplayer.start', '.v-dialog')
    await window.settle(1000)
    return window
  },
  async 'multiplayer-receive'(stage) {
    const window = await openMultiplayer(stage)
    await window.openDialog('peer-receive', undefined)
    return window
  },
  async 'multiplayer-settings'(stage) {
    const window = await openMultiplayer(stage)
    await window.click('[role=tab]:last-child')
    return window
  },
}
