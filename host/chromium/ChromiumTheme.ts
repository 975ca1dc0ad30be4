import type { DesktopTheme } from '../DesktopHost.ts'
import type { ChromiumWindow } from './ChromiumWindow.ts'

/** Gives all pages the same colours: those of the system, or those that the user has chosen. */
export class ChromiumTheme implements DesktopTheme {
  private chosen: DesktopTheme['source'] = 'system'
  private isSystemDark = false

  constructor(
    private readonly getWindows: () => ChromiumWindow[],
    private readonly onUpdated: () => void,
  ) {}

  get shouldUseDarkColors() {
    return this.chosen === 'system' ? this.isSystemDark : this.chosen === 'dark'
  }

  get source() {
    return this.chosen
  }

  set source(source) {
    this.change(() => (this.chosen = source))
    for (const window of this.getWindows()) void this.apply(window)
  }

  setSystemDark(isDark: boolean) {
    this.change(() => (this.isSystemDark = isDark))
  }

  /** Gives a new window the chosen colours, and listens there for changes of the system's colours. */
  async add(window: ChromiumWindow) {
    window.page.on('theme', ({ isDark }) => {
      // A page with forced colours does not see those of the system.
      if (this.chosen === 'system') this.setSystemDark(isDark)
    })
    if (this.chosen !== 'system') await this.apply(window)
  }

  private async apply(window: ChromiumWindow) {
    await window.setColorScheme(this.chosen).catch(() => {})
  }

  private change(change: () => void) {
    const before = this.shouldUseDarkColors
    change()
    if (before !== this.shouldUseDarkColors) this.onUpdated()
  }
}
