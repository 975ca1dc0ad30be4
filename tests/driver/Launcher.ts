import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Browser, Page } from 'puppeteer-core'
import { hasXClient } from '../support/conditions.ts'
import { LONGEST_STEP } from '../support/longestWait.ts'
import { getWindowsVariables, isWine, toBrowserPath } from '../wine/driver.ts'
import type { World } from '../world/World.ts'
import './waitUntilClickable.ts'
import './addSelectorToTimeouts.ts'
import './pollForSelectors.ts'
import { connectToBrowser, getPortFile } from './connectToBrowser.ts'
import { withoutXClient } from './display.ts'
import type { Home } from './Home.ts'
import { startProcess } from './startProcess.ts'

const PROGRAM = join(import.meta.dirname, '../../dist/main/start.mjs')

/** Timeout for opening a window, in ms. It is long enough for a machine under heavy load. */
const TIMEOUT = 60_000

export interface LauncherOptions {
  home: Home
  /** Value of the environment variable `DISPLAY`: the screen for the launcher's windows. */
  display: string
  /** The test internet that the launcher uses. */
  world?: World
  args?: string[]
  env?: Record<string, string>
  /** Command to start. By default the built program, with the current Node. */
  command?: string[]
}

/** A running launcher that tests control like a user. */
export class Launcher {
  /** Everything that the launcher has written to stdout and stderr. */
  output = ''
  private browser?: Browser

  private constructor(
    private readonly child: ChildProcess,
    private readonly home: Home,
  ) {
    for (const stream of [child.stdout!, child.stderr!]) stream.on('data', (data) => (this.output += data))
  }

  static async start({ home, display, world, args = [], env, command = [process.execPath, PROGRAM] }: LauncherOptions): Promise<Launcher> {
    await rm(getPortFile(getProfile(home)), { force: true })
    const child = startProcess(command[0], [...command.slice(1), ...args], {
      cwd: home.folder,
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        ...(isWine ? getWindowsVariables(home.folder) : { PATH: process.env.PATH, HOME: home.folder, TARQ_BROWSER: await home.createBrowser() }),
        LANG: 'en_GB.UTF-8',
        DISPLAY: hasXClient ? display : withoutXClient(display),
        ...(world && { NODE_EXTRA_CA_CERTS: world.certificate }),
        ...env,
      },
    })
    return new Launcher(child, home)
  }

  get pid(): number {
    return this.child.pid!
  }

  /** Waits for a window's page and returns it: the main window's page, or the one whose URL matches. */
  async page(address = /^http:\/\/tarq\.runtime\//): Promise<Page> {
    this.browser ??= await connectToBrowser(getProfile(this.home), this.child)
    const target = await this.browser.waitForTarget((each) => each.type() === 'page' && address.test(each.url()), {
      timeout: TIMEOUT,
    })
    const page = (await target.page())!
    page.setDefaultTimeout(LONGEST_STEP)
    await page.waitForFunction(() => location.href !== 'about:blank' && document.readyState === 'complete', {
      // By default, Puppeteer waits for frames, which hidden windows do not paint.
      polling: 50,
    })
    return page
  }

  /** Clicks the element with this text, as soon as that is possible. */
  async click(text: string) {
    await (await this.page()).locator(`::-p-text(${JSON.stringify(text)})`).click()
  }

  /** Replaces the content of the field with this label. */
  async fill(label: string, text: string) {
    const page = await this.page()
    // A triple click selects the old text. Clearing the field by script would not notify the page.
    await page.locator(`::-p-aria([name=${JSON.stringify(label)}])`).click({ count: 3 })
    await page.keyboard.type(text)
  }

  /** Drops files and folders onto the main window, like from a file manager. */
  async drop(...paths: string[]) {
    const files = isWine ? paths.map(toBrowserPath) : paths
    const session = await (await this.page()).createCDPSession()
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await session.send('Input.dispatchDragEvent', { type, x: 500, y: 400, data: { items: [], files, dragOperationsMask: 1 } })
    }
    await session.detach()
  }

  async see(text: string) {
    await (await this.page()).locator(`::-p-text(${JSON.stringify(text)})`).wait()
  }

  /** Calls a method of a service from the main window's page. */
  async call(service: string, method: string, ...args: unknown[]): Promise<any> {
    const page = await this.page()
    return page.evaluate(
      async (key, name, given) => {
        try {
          return await (window as any).serviceChannels.open(key).call(name, ...given)
        } catch (error) {
          // Puppeteer passes on only the message of a thrown `Error`, and nothing of other values.
          throw error instanceof Error ? error : new Error(JSON.stringify(error))
        }
      },
      ...([service, method, args] as const),
    )
  }

  /** Waits for the program's exit code. */
  async exited(): Promise<number> {
    if (this.child.exitCode === null) await once(this.child, 'exit')
    return this.child.exitCode!
  }

  /** Kills the program, to simulate a crash or power failure. */
  async kill() {
    this.child.kill('SIGKILL')
    await this.exited()
  }

  /** Ends the program like Ctrl+C. */
  async quit() {
    // On Windows, every signal kills the process, so the page calls `quit`. It may be closed before it gets the answer.
    if (isWine) this.call('BaseService', 'quit').catch(() => {})
    else this.child.kill('SIGINT')
    return this.exited()
  }

  /** Saves a screenshot of each window and the program's output into a folder. */
  async leaveTraces(folder: string) {
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'output.txt'), this.output)
    const pages = (await this.browser?.pages()) ?? []
    await Promise.allSettled(pages.map((page, index) => page.screenshot({ path: join(folder, `${index + 1}.png`) })))
  }
}

const getProfile = (home: Home) => join(home.data, 'browser')
