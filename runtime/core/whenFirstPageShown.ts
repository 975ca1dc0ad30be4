import type { LauncherApp } from './LauncherApp.ts'

/** Settles once the first page is to be seen. What it does not need begins only then, or the page would have to wait for it. */
export const whenFirstPageShown = ({ host }: Pick<LauncherApp, 'host'>) =>
  new Promise<void>((resolve) => host.once('window-created', (window) => window.once('ready-to-show', resolve)))
