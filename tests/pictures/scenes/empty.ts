/*
 * Sets up the pictures of pages and dialogs that have nothing to show, once for a new user and
 * once without a network. The two sets run in separate launcher sessions, but within a set all
 * scenes share one stage and run in the order written here. Some scenes therefore only continue on
 * the page that the scene before them opened. The helpers cover the repeated steps: choosing a
 * tab, opening a market, searching, and switching the list on the user's page.
 */
import type { Scenes, Stage } from '../Stage.ts'

/**
 * Finds a tab by its translated name, as in `openTab(stage, 'search.market')`. Limiting it to tabs
 * inside `main` keeps other elements with the same name from matching.
 */
const openTab = (stage: Stage, key: string) => stage.click(`main ::-p-aria([name="${stage.t(key)}"][role="tab"])`)

/**
 * Goes to the page first, as the tab exists only there, and then gives the market's results extra
 * time to appear.
 */
async function openMarket(stage: Stage, route: string) {
  await stage.go(route)
  await openTab(stage, 'search.market')
  await stage.settle(1000)
}

/**
 * Does not navigate: it searches on whatever page is open. The click puts the focus into the
 * field, which the keyboard input needs, and Escape is pressed before the picture. The store's
 * search confirms with Enter instead and so does not use this helper.
 */
async function search(stage: Stage, keyword: string) {
  await stage.click('#search-text-field')
  await stage.page.keyboard.type(keyword)
  await stage.page.keyboard.press('Escape')
  await stage.settle(1500)
}

/**
 * Chooses an entry in the menu of the header on the user's page. The number counts from 1, as
 * `nth-of-type` does: 2 leads to the versions and 3 to the modpacks.
 */
const openMine = async (stage: Stage, number: number) => {
  await stage.go('/me')
  await stage.click('#my-stuff-header button')
  await stage.click(`.v-menu .v-list-item:nth-of-type(${number})`)
  await stage.scrollTo('#my-stuff-header')
}

/** Pictures for a new user, with only the first game, no account and no key for a market. */
export const emptyScenes: Scenes = {
  async 'empty-home'(stage) {
    // This is the first scene after the launcher has started, so it waits until the navigation
    // marks a current entry before it goes anywhere.
    await stage.page.waitForSelector('nav [aria-current]')
    await stage.go('/home')
  },
  async 'empty-account'(stage) {
    await stage.click('#user-avatar')
  },
  async 'empty-mods'(stage) {
    await stage.go('/mods')
  },
  async 'empty-mods-search'(stage) {
    // Needs the mods page that 'empty-mods' has opened.
    await search(stage, 'nothing of this name')
  },
  async 'empty-mods-market'(stage) {
    // Reloads so that the keyword typed for the previous picture is not carried into the market.
    await stage.reload()
    await openMarket(stage, '/mods')
  },
  async 'empty-mods-market-search'(stage) {
    // Searches in the market tab that the previous scene left open.
    await search(stage, 'nothing of this name')
  },
  async 'empty-saves'(stage) {
    await stage.go('/save')
  },
  async 'empty-saves-market'(stage) {
    await openMarket(stage, '/save')
  },
  async 'empty-resourcepacks'(stage) {
    await stage.go('/resourcepacks')
    await openTab(stage, 'search.local')
  },
  async 'empty-resourcepacks-market'(stage) {
    await openMarket(stage, '/resourcepacks')
  },
  async 'empty-shaderpacks'(stage) {
    await stage.go('/shaderpacks')
    await openTab(stage, 'search.local')
  },
  async 'empty-shaderpacks-market'(stage) {
    await openMarket(stage, '/shaderpacks')
  },
  async 'empty-me'(stage) {
    await stage.go('/me')
  },
  async 'empty-me-versions'(stage) {
    await openMine(stage, 2)
  },
  async 'empty-me-modpacks'(stage) {
    await openMine(stage, 3)
  },
  async 'empty-store'(stage) {
    await stage.go('/store')
    await stage.settle(1000)
  },
  async 'empty-store-search'(stage) {
    await stage.click('#search-text-field')
    await stage.page.keyboard.type('nothing of this name')
    await stage.page.keyboard.press('Enter')
    await stage.settle(1500)
  },
  async 'empty-logs'(stage) {
    await stage.go('/home')
    await stage.openDialog('log')
  },
  async 'empty-crashes'(stage) {
    await stage.openDialog('log')
    await stage.click('.v-dialog [role=tab]:last-of-type')
  },
  async 'empty-tasks'(stage) {
    await stage.openDialog('task')
  },
  async 'empty-tasks-connections'(stage) {
    await stage.openDialog('task')
    await stage.pressText('task.connections', '.v-dialog')
  },
  async 'empty-templates'(stage) {
    await stage.openDialog('add-instance-dialog')
    await stage.page.locator(`.v-dialog ::-p-aria([name="${stage.t('importModpack.name')}"])`).hover()
    await stage.click('.v-menu .v-list-item')
  },
  async 'empty-import'(stage) {
    await stage.openDialog('migrate-wizard')
  },
  async 'empty-export'(stage) {
    await stage.openDialog('export', await stage.getGame())
    await stage.page.$eval('.v-dialog .content', (content) => content.scrollTo(0, content.scrollHeight))
  },
  async 'empty-server-export'(stage) {
    await stage.openDialog('export-server', await stage.getGame())
  },
  async 'empty-server-launch'(stage) {
    await stage.openDialog('launch-server', await stage.getGame())
  },
  async 'empty-share'(stage) {
    await stage.openDialog('share-instance')
  },
}

/**
 * Pictures without a network connection. The session that shows them has to set this up, as the
 * scenes themselves only navigate and wait, some of them longer so that failed requests can show
 * their result.
 */
export const offlineScenes: Scenes = {
  async 'offline-home'(stage) {
    await stage.page.waitForSelector('nav [aria-current]')
    await stage.go('/home')
  },
  async 'offline-mods-market'(stage) {
    await openMarket(stage, '/mods')
    await stage.settle(3000)
  },
  async 'offline-shaderpacks-market'(stage) {
    await openMarket(stage, '/shaderpacks')
  },
  async 'offline-me'(stage) {
    await stage.go('/me')
    await stage.settle(2000)
  },
  async 'offline-store'(stage) {
    await stage.go('/store')
    await stage.settle(3000)
  },
  async 'offline-create-version'(stage) {
    await stage.openDialog('add-instance-dialog')
    await stage.click('.v-dialog ::-p-aria([name="Minecraft"])')
  },
  async 'offline-create-loader'(stage) {
    await stage.openDialog('add-instance-dialog')
    await stage.click('.v-dialog ::-p-aria([name="Fabric"])')
  },
  async 'offline-install'(stage) {
    // Comes last, so nothing that the attempted launch leaves behind can get into another offline
    // picture.
    await stage.go('/home')
    await stage.click('#launch-button')
    await stage.settle(2000)
  },
}
