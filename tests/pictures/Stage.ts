import { readFileSync } from 'node:fs'
import type { ElementHandle, Page } from 'puppeteer-core'
import { parse } from 'yaml'
import type { Home } from '../driver/Home.ts'
import type { Launcher } from '../driver/Launcher.ts'
import type { World } from '../world/World.ts'
import { createMessages } from '../../ui/messages/createMessages.ts'
import type { DialogName, DialogParameters } from '../../ui/shell/dialogs/DialogParameters.ts'

/** Steps that prepare the window for each picture, by the picture's name. If the picture shows another window, they return its stage. */
export type Scenes = Record<string, (stage: Stage) => Promise<Stage | void>>

interface Backstage {
  launcher: Launcher
  display: string
  home: Home
  world: World
  language: string
  /** Size of the window's content, in pixels. */
  size: { width: number; height: number }
}

/** Timeout for elements to appear, in ms. It is long enough for a busy machine. */
const TIMEOUT = 10_000

/** Replacements for languages in which the browser has no date formats. */
const SYSTEM_LANGUAGES: Record<string, string> = { gl: 'en', lolcat: 'en', kz: 'en' }

const readCatalogue = (language: string) => parse(readFileSync(new URL(`../../locales/${language}.yaml`, import.meta.url), 'utf8'))

/** Controls a window of the launcher for taking pictures. Elements are found by keys of texts, so that this works in every language. */
export class Stage {
  private constructor(
    readonly backstage: Backstage,
    readonly page: Page,
    /** Returns the translated text of a key, in the language of the pictures. */
    readonly t: (key: string, ...values: any[]) => string,
  ) {}

  /**
   * Prepares a window of the launcher for pictures.
   * @param address pattern for the URL of another window; by default the main window
   */
  static async open(backstage: Backstage, address?: RegExp): Promise<Stage> {
    const { launcher, language, size } = backstage
    const { messages, showLanguage } = createMessages(readCatalogue('en'), language === 'en' ? {} : { [language]: async () => readCatalogue(language) })
    await showLanguage(language)
    const page = await launcher.page(address)
    page.setDefaultTimeout(TIMEOUT)
    await page.setViewport(size)
    // The page formats dates with the browser's locale.
    await (await page.createCDPSession()).send('Emulation.setLocaleOverride', { locale: SYSTEM_LANGUAGES[language] ?? language }).catch(() => {})
    return new Stage(backstage, page, messages.global.t as Stage['t'])
  }

  async call(service: string, method: string, ...args: unknown[]): Promise<any> {
    const call = this.backstage.launcher.call(service, method, ...args)
    // The page's timeout is set again, as `Launcher.call` sets a longer one.
    return call.finally(() => this.page.setDefaultTimeout(TIMEOUT))
  }

  /** Opens a page of the main window, such as "/mods". */
  async go(route: string) {
    await this.page.evaluate((route) => void (location.hash = `#${route}`), route)
    await this.settle()
  }

  async selectGame(name: string) {
    await this.page.locator(`nav [aria-label="${name}"]`).click()
    await this.page.waitForSelector(`nav [aria-label="${name}"][aria-current]`)
    await this.settle()
  }

  getGame(): Promise<string> {
    return this.page.evaluate(() => localStorage.selectedInstancePath)
  }

  /** Opens a dialog of the main window, with the message that other windows send for that. */
  async openDialog<Name extends DialogName>(
    dialog: Name,
    ...[parameter]: undefined extends DialogParameters[Name] ? [DialogParameters[Name]?] : [DialogParameters[Name]]
  ) {
    await this.page.evaluate(
      (message) => {
        const channel = new BroadcastChannel('dialog')
        channel.postMessage({ ...message, time: Date.now(), window: 1 })
        channel.close()
      },
      { dialog, parameter } as object,
    )
    await this.page.waitForSelector('.v-dialog.v-overlay--active')
    await this.settle()
  }

  /** Clicks the button with the text of this key. */
  async press(key: string, place = '') {
    await this.click(`${place} ::-p-aria([name=${JSON.stringify(this.t(key))}][role="button"])`)
  }

  async pressText(key: string, place = '') {
    await this.click(`${place} ::-p-text(${JSON.stringify(this.t(key))})`)
  }

  async click(selector: string, options?: Parameters<ElementHandle['click']>[0]) {
    await this.page.locator(selector).click(options)
    await this.settle()
  }

  async openMenuOf(selector: string) {
    await this.click(selector, { button: 'right' })
    await this.page.waitForSelector('.v-menu .v-list-item')
  }

  async scrollTo(selector: string) {
    await (await this.page.waitForSelector(selector))!.evaluate((element) => element.scrollIntoView({ block: 'start', behavior: 'instant' }))
    await this.settle()
  }

  /** Waits until the page has stopped changing, for 3 seconds at most. */
  async settle(quiet = 250) {
    await this.page.evaluate(async (quiet) => {
      let changed = performance.now()
      const observer = new MutationObserver(() => (changed = performance.now()))
      observer.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true })
      const isMoving = () =>
        document.getAnimations().some(({ playState, effect }) => playState === 'running' && effect?.getComputedTiming().endTime !== Infinity)
      for (const end = performance.now() + 3000; performance.now() < end && (performance.now() - changed < quiet || isMoving());) {
        await new Promise((resolve) => setTimeout(resolve, 30))
      }
      observer.disconnect()
    }, quiet)
  }

  async clear() {
    await this.page.evaluate(() => {
      const channel = new BroadcastChannel('dialog')
      channel.postMessage({ dialog: '', time: Date.now(), window: 1 })
      channel.close()
    })
    await this.page.mouse.move(this.backstage.size.width - 1, 1)
    await this.settle(100)
    await this.closeLayers()
    if (await this.countLayers()) await this.reload()
  }

  async closeLayers() {
    for (let layer = 0; layer < 4 && (await this.countLayers()); layer++) {
      await this.page.keyboard.press('Escape')
      await this.settle(100)
    }
  }

  /** Brings the window to the front, as covered windows do not paint. */
  async raise() {
    await this.page.evaluate(() => (window as any).windowController.focus())
    await this.settle()
  }

  async reload() {
    await this.page.reload()
    await this.page.waitForSelector('nav [aria-current]')
    await this.settle()
  }

  private countLayers = () => this.page.$$eval('.v-overlay--active:not(.v-snackbar, .v-tooltip)', ({ length }) => length)
}
