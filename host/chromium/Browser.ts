import { spawn, type ChildProcess, type StdioOptions } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Connection } from 'puppeteer-core/internal/cdp/Connection.js'
import { getFullLocale } from '../system/getFullLocale.ts'
import { endAbandonedBrowser, noteBrowser } from './abandonedBrowser.ts'
import { askBrowser } from './askBrowser.ts'
import { forbidKeepingForms } from './forbidKeepingForms.ts'
import { unlockProfile } from './unlockProfile.ts'

/** The browser's flag for its profile folder. The launcher recognises its own browser by the folder after this flag. */
export const PROFILE_FLAG = '--user-data-dir='

interface BrowserOptions {
  program: string
  /** Folder of the browser's own data. */
  profile: string
  /** The name under which the desktop groups the windows. */
  windowClass: string
  /** Origins that get the features which browsers otherwise reserve for https. */
  trustedOrigins: string[]
  /** Host names that only this browser can resolve, with their addresses. */
  hosts: Record<string, string>
}

/** File descriptors 3 and 4 are the pipe that controls the browser. When this process ends, the pipe breaks, and the browser ends too. */
const CHANNELS: StdioOptions = ['ignore', 'ignore', 'ignore', 'pipe', 'pipe']

const DISABLED_FEATURES = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'AutofillServerCommunication',
  // Would ask the user before a page may load a long answer, which comes from a server on this machine.
  'LocalNetworkAccessChecks',
  'LocalNetworkAccessChecksWebSockets',
  // Would ask the user before players on the same local network can connect.
  'LocalNetworkAccessChecksWebRTC',
  // Would send other players mDNS names in place of IP addresses. Their machines may not be able to resolve them.
  'WebRtcHideLocalIpsWithMdns',
  // Would compile the scripts of the first page again at each start, instead of using the browser's compiled copy.
  'BackgroundResourceFetch',
  // Would start a second page process with each window, for the case that the user navigates to another site.
  'SpareRendererForSitePerProcess',
  // Would delay the first paint of a new page. The window is shown only after that.
  'PaintHolding',
  'PaintHoldingCrossOrigin',
]

/** Time, in ms, for a browser that still uses the profile, as after a relaunch, to end by itself. Then it is killed. */
const PATIENCE = 5000
const PROFILE_TIMEOUT = 30_000
/** Number of attempts to start the browser. It sometimes fails right after the previous launcher was killed. */
const TRIES = 3
const CLOSE_TIMEOUT = 3000

/** A running browser. It ends when this process ends, even after a crash. */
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
    unlockProfile(options.profile)
    const env = getEnvironment()
    const startTime = Date.now()
    for (let failures = 0; ; await sleep(200)) {
      // Change the browser's preferences before each attempt: a previous browser writes its own when it ends.
      forbidKeepingForms(options.profile)
      const child = spawn(options.program, getStartFlags(options), {
        stdio: CHANNELS,
        env,
        // In a process group of its own, the browser does not get Ctrl+C from the terminal. The launcher closes the windows itself.
        detached: process.platform !== 'win32',
      })
      // The browser may end before it can answer a request.
      const failed = new Promise<never>((_resolve, reject) => {
        child.once('error', reject).once('exit', (code, signal) => reject(new Error(`it ended with ${signal ?? `the exit code ${code}`}`)))
      })
      try {
        const connection = await Promise.race([connect(child), failed])
        await Promise.race([connection.send('Browser.getVersion'), failed])
        noteBrowser(options.profile, child.pid!)
        return new Browser(connection, child, options)
      } catch (error) {
        // A browser that finds its profile in use passes its arguments to the running browser and exits with code 0.
        if (child.pid && !hasEnded(child)) await new Promise((resolve) => child.once('exit', resolve))
        if (child.exitCode !== 0) failures++
        else if (Date.now() > startTime + PATIENCE) endAbandonedBrowser(options.profile)
        if (failures === TRIES || Date.now() > startTime + PROFILE_TIMEOUT) {
          const reason = (error as Error).message
          throw new Error(`The browser ${options.program} does not start: ${reason}. Another one can be named in TARQ_BROWSER.`, { cause: error })
        }
      }
    }
  }

  get pid() {
    return this.child.pid!
  }

  /** False as soon as the browser's process or the connection has ended. */
  get isRunning() {
    return !this.connection._closed && !hasEnded(this.child)
  }

  /** Opens a window without tabs and address bar. Browsers offer that only as a flag of a start, including a second start. */
  async openWindow(url: string) {
    const args = [...getProfileFlags(this.options), `--app=${url}`]
    if (!(await askBrowser(this.options.profile, args))) startAgain(this.child, this.options.program, args)
  }

  /** Gives the browser time to write what pages have stored, then ends it. */
  async close() {
    this.connection.send('Browser.close').catch(() => {})
    await Promise.race([this.ended, sleep(CLOSE_TIMEOUT, undefined, { ref: false })])
    this.child.kill('SIGKILL')
  }
}

/** Connects to the browser's control pipe. The modules are imported while the browser starts, which takes longest. */
async function connect({ stdio }: ChildProcess): Promise<Connection> {
  const [{ Connection }, { PipeTransport }] = await Promise.all([
    import('puppeteer-core/internal/cdp/Connection.js'),
    import('puppeteer-core/internal/node/PipeTransport.js'),
  ])
  // Some requests last as long as a dialog is open, so there is no timeout.
  return new Connection('', new PipeTransport(stdio[3] as Writable, stdio[4] as Readable), 0, 0)
}

function startAgain(browser: ChildProcess, program: string, args: string[]) {
  const child = spawn(program, args, { stdio: CHANNELS })
  // If the first browser has ended, the second start would become a browser of its own that the launcher does not control.
  const end = () => child.kill()
  if (hasEnded(browser)) end()
  browser.once('exit', end)
  child.once('exit', () => browser.off('exit', end))
  child.once('error', () => browser.off('exit', end))
}

const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null

/** Environment of the browser. `LC_ALL` changes the character set, but also the language. `LANGUAGE` keeps the user's language. */
function getEnvironment(): NodeJS.ProcessEnv {
  const locale = getFullLocale()
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env
  return { ...process.env, ...locale, ...(locale.LC_ALL && { LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG }) }
}

/** Flags that every start with the same profile needs. */
function getProfileFlags({ profile }: BrowserOptions): string[] {
  return [
    PROFILE_FLAG + profile,
    '--remote-debugging-pipe',
    // Without this flag, the browser shows a warning about the other flags above the page.
    '--test-type',
    // As root, the browser does not start with its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    // As administrator or in a compatibility mode, the browser would restart itself, and the new process has no pipe.
    ...(process.platform === 'win32' ? ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'] : []),
  ]
}

function getStartFlags(options: BrowserOptions): string[] {
  return [
    ...getProfileFlags(options),
    // A browser that starts with a window ends when its last window is closed. The launcher may go on running then.
    '--no-startup-window',
    `--class=${options.windowClass}`,
    `--unsafely-treat-insecure-origin-as-secure=${options.trustedOrigins.join(',')}`,
    // The launcher's music continues without a click.
    '--autoplay-policy=no-user-gesture-required',
    // Building a page creates most of its objects. With less space for new ones, garbage collection would pause it several times.
    '--js-flags=--min-semi-space-size=16',
    // Turns off what the browser does beside showing windows: welcome pages, updates and reports to its maker.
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
    // No proxy runs here, so requests of the browser itself fail. Those of pages are answered by the launcher.
    '--proxy-server=http://127.0.0.1:1',
    `--disable-features=${DISABLED_FEATURES.join(',')}`,
    `--host-resolver-rules=${Object.entries(options.hosts)
      .map(([host, place]) => `MAP ${host} ${place}`)
      .join(',')}`,
    // With the browser's own password store, the system would ask the user to unlock the keyring.
    '--password-store=basic',
    '--use-mock-keychain',
  ]
}
