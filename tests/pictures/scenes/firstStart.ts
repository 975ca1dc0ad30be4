import type { Scenes } from '../Stage.ts'

/** Pictures of the setup at the first start, in the order of its steps. */
export const firstStartScenes: Scenes = {
  async setup() {},
  async 'setup-folder'(stage) {
    await stage.press('next', 'footer')
  },
  async 'setup-account'(stage) {
    await stage.press('next', 'footer')
  },
  async 'setup-sign-in'(stage) {
    await stage.press('userAccount.add', '.content')
  },
  async 'setup-tour'(stage) {
    await stage.press('setup.account.skip')
    await stage.press('confirm', 'footer')
    await stage.page.waitForSelector('.driver-popover-title')
  },
  async 'setup-tour-2'(stage) {
    await stage.click('.driver-popover-next-btn')
  },
}
