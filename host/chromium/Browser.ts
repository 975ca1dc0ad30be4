import { spawn, type ChildProcess } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { Connection } from 'puppeteer-core/internal/cdp/Connection.js'
import { PipeTransport } from 'puppeteer-core/internal/node/PipeTransport.js'

export interface BrowserOptions {
  program: string
  /** The folder of the browser's own data. */
  profile: string
  /** The name under which the desktop groups the windows. */
  windowClass: string
  /** Pages that may do what browsers otherwise allow to https alone. */
  trustedOrigins: string[]
}

/** How long a browser that still holds the profile may take to end, as after a relaunch. */
const PROFILE_TIMEOUT = 10_000
const CLOSE_TIMEOUT = 3000

/** A running browser without windows of its own. It ends when this process ends, however that happens. */
export class Browser {
  readonly ended: Promise<unknown>

  private constructor(
    readonly connection: Connection,
    private readonly child: ChildProcess,
    private readonly options: BrowserOptions,
  ) {
    this.ended = new Promise((resolve) => child.once('exit', resolve))
  }

  static async start(options: BrowserOptions): Promise<Browser> {
    const deadline = Date.now() + PROFILE_TIMEOUT
    while (true) {
      const child = spawn(options.program, getStartFlags(options), {
        stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
        // Ctrl+C in a terminal must reach only the launcher, which then closes the windows itself.
        detached: process.platform !== 'win32',
      })
      const failed = new Promise<never>((_resolve, reject) => child.once('error', reject))
      const transport = new PipeTransport(child.stdio[3] as Writable, child.stdio[4] as Readable)
      // Some requests last as long as a dialog is open, so none of them gets a time limit.
      const connection = new Connection('', transport, 0, 0)
      try {
        await Promise.race([connection.send('Browser.getVersion'), failed])
        return new Browser(connection, child, options)
      } catch (error) {
        // A browser that finds another one with its profile hands over to that one and ends.
        if (child.exitCode !== 0 && child.pid) await new Promise((resolve) => child.once('exit', resolve))
        if (child.exitCode !== 0 || Date.now() > deadline) {
          throw new Error(`The browser ${options.program} does not start. Another one can be named in TARQ_BROWSER.`, { cause: error })
        }
        await sleep(200)
      }
    }
  }

  /** False as soon as the browser is lost, even if its process has yet to end. */
  get isRunning() {
    return !this.connection._closed
  }

  /** Lets the running browser open an address in a window without bars, which is only possible by starting it again. */
  openWindow(url: string) {
    const child = spawn(this.options.program, [...getProfileFlags(this.options), `--app=${url}`], { stdio: 'ignore' })
    child.once('error', () => {})
    // With no browser to hand over to, the second start would become a browser of its own that nobody steers.
    void this.ended.then(() => child.kill())
  }

  /** Lets the browser write what pages have stored before it ends. */
  async close() {
    this.connection.send('Browser.close').catch(() => {})
    await Promise.race([this.ended, sleep(CLOSE_TIMEOUT, undefined, { ref: false })])
    this.child.kill('SIGKILL')
  }
}

/** What every start with the same profile must say. */
function getProfileFlags({ profile }: BrowserOptions): string[] {
  return [
    `--user-data-dir=${profile}`,
    // Without this a bar above the page warns of the other flags.
    '--test-type',
    // The browser refuses to run as root with its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}

function getStartFlags(options: BrowserOptions): string[] {
  return [
    ...getProfileFlags(options),
    '--remote-debugging-pipe',
    '--no-startup-window',
    `--class=${options.windowClass}`,
    `--unsafely-treat-insecure-origin-as-secure=${options.trustedOrigins.join(',')}`,
    // The browser is here to show windows: it greets nobody, updates nothing and reports to no one.
    '--no-first-run',
    '--no-default-browser-check',
    '--no-service-autorun',
    '--no-pings',
    '--hide-crash-restore-bubble',
    '--disable-background-networking',
    '--disable-breakpad',
    '--disable-client-side-phishing-detection',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-domain-reliability',
    '--disable-extensions',
    '--disable-search-engine-choice-screen',
    '--disable-sync',
    '--metrics-recording-only',
    // The last of these would ask the user before a page gets a long answer, which comes from a server on this machine.
    '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication,LocalNetworkAccessChecks',
    // Its store of passwords would ask the user for the key of the system's keyring.
    '--password-store=basic',
    '--use-mock-keychain',
  ]
}
