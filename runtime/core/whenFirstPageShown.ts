import type { LauncherApp } from './LauncherApp.ts'

/** Work that the first page does not need waits for this, so that it does not delay the page. */
export const whenFirstPageShown = ({ host }: Pick<LauncherApp, 'host'>) =>
  new Promise<void>((resolve) => host.once('window-created', (window) => window.once('ready-to-show', resolve)))
