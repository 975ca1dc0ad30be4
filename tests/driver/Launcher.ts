import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Browser, Page } from 'puppeteer-core'
import { LONGEST_STEP } from '../support/longestWait.ts'
import { getWindowsVariables, isWine, toBrowserPath } from '../wine/driver.ts'
import type { World } from '../world/World.ts'
import './clickWhereItArrives.ts'
import './nameWhatIsAwaited.ts'
import './noticeChangedTexts.ts'
import { connectToBrowser, getPortFile } from './connectToBrowser.ts'
import type { Home } from './Home.ts'
import { startProcess } from './startProcess.ts'

const PROGRAM = join(import.meta.dirname, '../../dist/main/start.mjs')

/** How long a window may take to open, on a machine that has much else to do. */
const TIMEOUT = 60_000

export interface LauncherOptions {
  home: Home
  /** The value of `DISPLAY`. */
  display: string
  /** The internet that the launcher finds. */
  world?: World
  args?: string[]
  env?: Record<string, string>
  /** What is started; by default the built program, by the runtime of the tests. */
  command?: string[]
}

/** The built program as a user has it in front of them. */
export class Launcher {
  /** What the program has written to its terminal. */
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
        DISPLAY: display,
        ...(world && { NODE_EXTRA_CA_CERTS: world.certificate }),
        ...env,
      },
    })
    return new Launcher(child, home)
  }

  get pid(): number {
    return this.child.pid!
  }

  /** The page of a window, once it is there: the main window's, or the one whose address matches. */
  async page(address = /^http:\/\/tarq\.runtime\//): Promise<Page> {
    this.browser ??= await connectToBrowser(getProfile(this.home), this.child)
    const target = await this.browser.waitForTarget((each) => each.type() === 'page' && address.test(each.url()), {
      timeout: TIMEOUT,
    })
    const page = (await target.page())!
    page.setDefaultTimeout(LONGEST_STEP)
    await page.waitForFunction(() => location.href !== 'about:blank' && document.readyState === 'complete', {
      // Hidden windows paint no frames, which is what is otherwise waited for.
      polling: 50,
    })
    return page
  }

  /** Clicks what bears the text, once it is there and can be clicked. */
  async click(text: string) {
    await (await this.page()).locator(`::-p-text(${JSON.stringify(text)})`).click()
  }

  /** Writes into the field with this label, in place of what it holds. */
  async fill(label: string, text: string) {
    const page = await this.page()
    // Three clicks select all, as for a user. To empty the field behind its page's back is of no use.
    await page.locator(`::-p-aria([name=${JSON.stringify(label)}])`).click({ count: 3 })
    await page.keyboard.type(text)
  }

  /** Drops files and folders on the main window, as out of a file manager. */
  async drop(...paths: string[]) {
    const files = isWine ? paths.map(toBrowserPath) : paths
    const session = await (await this.page()).createCDPSession()
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await session.send('Input.dispatchDragEvent', { type, x: 500, y: 400, data: { items: [], files, dragOperationsMask: 1 } })
    }
    await session.detach()
  }

  /** Waits until the text is to be seen. */
  async see(text: string) {
    await (await this.page()).locator(`::-p-text(${JSON.stringify(text)})`).wait()
  }

  /** Calls a service as the main window's page does. What comes back is a copy. */
  async call(service: string, method: string, ...args: unknown[]): Promise<any> {
    const page = await this.page()
    return page.evaluate(
      async (key, name, given) => {
        try {
          return await (window as any).serviceChannels.open(key).call(name, ...given)
        } catch (error) {
          // Of what is thrown, only an error's own text reaches the test.
          throw error instanceof Error ? error : new Error(JSON.stringify(error))
        }
      },
      ...([service, method, args] as const),
    )
  }

  /** The exit code, once the program has ended by itself. */
  async exited(): Promise<number> {
    if (this.child.exitCode === null) await once(this.child, 'exit')
    return this.child.exitCode!
  }

  /** Ends the program as a crash or a power failure does. */
  async kill() {
    this.child.kill('SIGKILL')
    await this.exited()
  }

  /** Ends the program as Ctrl+C does. */
  async quit() {
    // On Windows every signal kills. The page may be gone before it has the answer.
    if (isWine) this.call('BaseService', 'quit').catch(() => {})
    else this.child.kill('SIGINT')
    return this.exited()
  }

  /** Keeps a picture of each window in the folder, and what the program has written. */
  async leaveTraces(folder: string) {
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'output.txt'), this.output)
    const pages = (await this.browser?.pages()) ?? []
    await Promise.allSettled(pages.map((page, index) => page.screenshot({ path: join(folder, `${index + 1}.png`) })))
  }
}

const getProfile = (home: Home) => join(home.data, 'browser')
