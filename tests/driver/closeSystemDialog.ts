import { setTimeout as sleep } from 'node:timers/promises'
import type { Display } from './display.ts'

/** Presses a key repeatedly until a dialog of the system closes. A dialog ignores keys until it has loaded its list of files. */
export async function closeSystemDialog({ xdotool }: Display, title: string, key: string) {
  const find = (...options: string[]) => xdotool('search', ...options, '--onlyvisible', '--name', title).catch(() => '')
  for (let window = await find('--sync'); window; window = await find()) {
    // xdotool fails if the dialog closes at this moment.
    await xdotool('windowactivate', '--sync', window.split('\n')[0]!, 'key', key).catch(() => {})
    await sleep(500)
  }
}
