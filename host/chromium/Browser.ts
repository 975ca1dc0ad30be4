import { spawn, type ChildProcess, type StdioOptions } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Connection } from 'puppeteer-core/internal/cdp/Connection.js'
import { getFullLocale } from '../system/getFullLocale.ts'
import { endAbandonedBrowser, noteBrowser } from './abandonedBrowser.ts'
import { askBrowser } from './askBrowser.ts'
import { forbidKeepingForms } from './forbidKeepingForms.ts'
import { unlockProfile } from './unlockProfile.ts'

/** What the browser was started with tells whose it is. */
export const PROFILE_FLAG = '--user-data-dir='

interface BrowserOptions {
  program: string
  /** The folder of the browser's own data. */
  profile: string
  /** The name under which the desktop groups the windows. */
  windowClass: string
  /** Pages that may do what browsers otherwise allow to https alone. */
  trustedOrigins: string[]
  /** Where the browser finds hosts that no name server knows. */
  hosts: Record<string, string>
}

/** The last two are the pipe over which a browser is steered. When this process ends they break, and the browser ends too. */
const CHANNELS: StdioOptions = ['ignore', 'ignore', 'ignore', 'pipe', 'pipe']

const DISABLED_FEATURES = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'AutofillServerCommunication',
  // Would ask the user before a page gets a long answer, which comes from a server on this machine.
  'LocalNetworkAccessChecks',
  'LocalNetworkAccessChecksWebSockets',
  // The same for players on the user's own network.
  'LocalNetworkAccessChecksWebRTC',
  // Tells other players names in place of addresses, which their machines may not find.
  'WebRtcHideLocalIpsWithMdns',
  // Compiles the scripts of the first page anew at each start, although the browser has kept them compiled.
  'BackgroundResourceFetch',
  // Starts a second page process with each window, in case that the user goes to another site.
  'SpareRendererForSitePerProcess',
  // Keeps a new page from painting its ground, for which the window waits.
  'PaintHolding',
  'PaintHoldingCrossOrigin',
]

/** How long a browser that still holds the profile may take to end, as after a relaunch. Then it is ended. */
const PATIENCE = 5000
const PROFILE_TIMEOUT = 30_000
/** How often it may fail: now and then it does right after the launcher before was killed. */
const TRIES = 3
const CLOSE_TIMEOUT = 3000

/** A running browser. It ends when this process ends, however that happens. */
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
      // At each try: a browser that is just ending writes its own preferences once more.
      forbidKeepingForms(options.profile)
      const child = spawn(options.program, getStartFlags(options), {
        stdio: CHANNELS,
        env,
        // Ctrl+C in a terminal must reach only the launcher, which then closes the windows itself.
        detached: process.platform !== 'win32',
      })
      // It may end before there is anything that could ask it.
      const failed = new Promise<never>((_resolve, reject) => {
        child.once('error', reject).once('exit', (code, signal) => reject(new Error(`it ended with ${signal ?? `the exit code ${code}`}`)))
      })
      try {
        const connection = await Promise.race([connect(child), failed])
        await Promise.race([connection.send('Browser.getVersion'), failed])
        noteBrowser(options.profile, child.pid!)
        return new Browser(connection, child, options)
      } catch (error) {
        // A browser that finds another one with its profile hands over to that one and ends.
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

  /** False as soon as the browser is lost, whether its process or the connection ends first. */
  get isRunning() {
    return !this.connection._closed && !hasEnded(this.child)
  }

  /** Opens an address in a window without bars. Browsers offer that only to whoever starts them, also once more. */
  async openWindow(url: string) {
    const args = [...getProfileFlags(this.options), `--app=${url}`]
    if (!(await askBrowser(this.options.profile, args))) startAgain(this.child, this.options.program, args)
  }

  /** Lets the browser write what pages have stored before it ends. */
  async close() {
    this.connection.send('Browser.close').catch(() => {})
    await Promise.race([this.ended, sleep(CLOSE_TIMEOUT, undefined, { ref: false })])
    this.child.kill('SIGKILL')
  }
}

/** Loads what it takes only now: the browser starts meanwhile, and that takes longest. */
async function connect({ stdio }: ChildProcess): Promise<Connection> {
  const [{ Connection }, { PipeTransport }] = await Promise.all([
    import('puppeteer-core/internal/cdp/Connection.js'),
    import('puppeteer-core/internal/node/PipeTransport.js'),
  ])
  // Some requests last as long as a dialog is open, so none of them gets a time limit.
  return new Connection('', new PipeTransport(stdio[3] as Writable, stdio[4] as Readable), 0, 0)
}

function startAgain(browser: ChildProcess, program: string, args: string[]) {
  const child = spawn(program, args, { stdio: CHANNELS })
  // With no browser to hand over to, the second start would become a browser of its own that nobody steers.
  const end = () => child.kill()
  if (hasEnded(browser)) end()
  browser.once('exit', end)
  child.once('exit', () => browser.off('exit', end))
  child.once('error', () => browser.off('exit', end))
}

const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null

/** The language stays the user's when the letters need another locale. */
function getEnvironment(): NodeJS.ProcessEnv {
  const locale = getFullLocale()
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env
  return { ...process.env, ...locale, ...(locale.LC_ALL && { LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG }) }
}

/** What every start with the same profile must say. */
function getProfileFlags({ profile }: BrowserOptions): string[] {
  return [
    PROFILE_FLAG + profile,
    '--remote-debugging-pipe',
    // Without this a bar above the page warns of the other flags.
    '--test-type',
    // The browser refuses to run as root with its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    // Started as administrator, or in a compatibility mode, it would start itself anew, and the new one has no pipe.
    ...(process.platform === 'win32' ? ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'] : []),
  ]
}

function getStartFlags(options: BrowserOptions): string[] {
  return [
    ...getProfileFlags(options),
    // With a window of its own the browser would end when its last window is closed, and the launcher may live on.
    '--no-startup-window',
    `--class=${options.windowClass}`,
    `--unsafely-treat-insecure-origin-as-secure=${options.trustedOrigins.join(',')}`,
    // The launcher's music goes on where it was, without a click.
    '--autoplay-policy=no-user-gesture-required',
    // A page makes most of its objects while it is built. With less room for them, it would stop several times to tidy up.
    '--js-flags=--min-semi-space-size=16',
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
    // What it still asks of its maker leads nowhere. All that pages ask is answered by the launcher, on this machine.
    '--proxy-server=http://127.0.0.1:1',
    `--disable-features=${DISABLED_FEATURES.join(',')}`,
    `--host-resolver-rules=${Object.entries(options.hosts)
      .map(([host, place]) => `MAP ${host} ${place}`)
      .join(',')}`,
    // Its store of passwords would ask the user for the key of the system's keyring.
    '--password-store=basic',
    '--use-mock-keychain',
  ]
}
