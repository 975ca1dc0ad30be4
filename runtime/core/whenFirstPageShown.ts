import type { LauncherApp } from './LauncherApp.ts'

/** Resolves when the first page is visible. Other work waits for this, so that it does not delay the page. */
export const whenFirstPageShown = ({ host }: Pick<LauncherApp, 'host'>) =>
  new Promise<void>((resolve) => host.once('window-created', (window) => window.once('ready-to-show', resolve)))
