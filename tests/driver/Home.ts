import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { findBrowser } from '#host/chromium/findBrowser'
import { isWine, removeWindowsHome } from '../wine/driver.ts'
import { endProcessesOf } from './startProcess.ts'

/** The home folder of a user who has nothing yet. */
export class Home {
  /** The launcher's own files: settings, accounts, logs. */
  readonly data: string
  /** The versions, libraries, assets and instances of the game. */
  readonly games: string

  private constructor(readonly folder: string) {
    this.data = this.path(isWine ? 'AppData/Roaming' : '.config', 'tarq')
    this.games = this.path('.minecraftx')
  }

  static async create(): Promise<Home> {
    // Windows names the folder after its user.
    return new Home(await mkdtemp(join(tmpdir(), isWine ? 'Jörg Bauer-' : 'home-')))
  }

  path(...parts: string[]): string {
    return join(this.folder, ...parts)
  }

  /** Spares the user the questions of the first start. */
  async skipSetup(settings: object) {
    await this.write(join(this.data, 'root'), this.games)
    await mkdir(join(this.games, 'temp'), { recursive: true })
    await this.configure(settings)
  }

  async configure(settings: object) {
    await this.write(join(this.data, 'setting.json'), JSON.stringify(settings))
  }

  /**
   * A program that starts the system's browser in a way that lets tests steer it, with `BROWSER_ARGUMENTS`.
   * A window that another one covers goes on painting: what waits for a frame would wait for ever.
   */
  async createBrowser(): Promise<string> {
    const program = this.path('browser.sh')
    await this.write(program, `#!/bin/sh\nexec '${findBrowser()}' --remote-debugging-port=0 --disable-backgrounding-occluded-windows $BROWSER_ARGUMENTS "$@"\n`)
    await chmod(program, 0o755)
    return program
  }

  /** Opens web pages with a script, as the system does it for the user's browser. */
  async chooseBrowser(script: string) {
    const program = this.path('browse.sh')
    await this.write(program, `#!/bin/sh\n${script}\n`)
    await chmod(program, 0o755)
    const entry = `[Desktop Entry]\nType=Application\nName=Browser\nExec=${program} %u\n`
    await this.write(this.path('.local/share/applications/browse.desktop'), entry)
    await this.write(this.path('.config/mimeapps.list'), '[Default Applications]\nx-scheme-handler/https=browse.desktop\n')
  }

  async readJson(...parts: string[]): Promise<any> {
    return JSON.parse(await readFile(join(this.data, ...parts), 'utf8'))
  }

  /** Removes the folder, after ending all that still runs on it. */
  async remove() {
    if (isWine) return removeWindowsHome(this.folder)
    await endProcessesOf(this.folder)
    await rm(this.folder, { recursive: true, force: true, maxRetries: 10 })
  }

  private async write(path: string, content: string) {
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, content)
  }
}
