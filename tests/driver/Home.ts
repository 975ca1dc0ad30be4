import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { findBrowser } from '#host/chromium/findBrowser'
import { isWine, removeWindowsHome } from '../wine/driver.ts'
import { endProcessesOf } from './startProcess.ts'

/** A temporary home folder for tests, like that of a new user. */
export class Home {
  /** Folder with the launcher's settings, accounts and logs. */
  readonly data: string
  /** Folder with the game's versions, libraries, assets and instances. */
  readonly games: string

  private constructor(readonly folder: string) {
    this.data = this.path(isWine ? 'AppData/Roaming' : '.config', 'tarq')
    this.games = this.path('.minecraftx')
  }

  static async create(): Promise<Home> {
    // On Windows, the name of the home folder is the user's name.
    return new Home(await mkdtemp(join(tmpdir(), isWine ? 'Jörg Bauer-' : 'home-')))
  }

  path(...parts: string[]): string {
    return join(this.folder, ...parts)
  }

  /** Writes the settings that the launcher's setup would ask for at the first start, so that it is skipped. */
  async skipSetup(settings: object) {
    await this.write(join(this.data, 'root'), this.games)
    await mkdir(join(this.games, 'temp'), { recursive: true })
    await this.configure(settings)
  }

  async configure(settings: object) {
    await this.write(join(this.data, 'setting.json'), JSON.stringify(settings))
  }

  /**
   * Creates a program that starts the installed browser with remote debugging and the flags in `BROWSER_ARGUMENTS`. Covered
   * windows keep painting, as code may wait for a frame.
   */
  async createBrowser(): Promise<string> {
    const program = this.path('browser.sh')
    await this.write(program, `#!/bin/sh\nexec '${findBrowser()}' --remote-debugging-port=0 --disable-backgrounding-occluded-windows $BROWSER_ARGUMENTS "$@"\n`)
    await chmod(program, 0o755)
    return program
  }

  /** Makes a script the user's default web browser, which the launcher opens for links. */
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

  /** Ends all processes that use the home folder, and deletes the folder. */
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
