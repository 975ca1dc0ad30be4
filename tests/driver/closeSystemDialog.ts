import { setTimeout as sleep } from 'node:timers/promises'
import type { Display } from './display.ts'

/** Presses a key in a file dialog of the system until it closes: it takes none before it has filled its list. */
export async function closeSystemDialog({ xdotool }: Display, title: string, key: string) {
  const find = (...options: string[]) => xdotool('search', ...options, '--onlyvisible', '--name', title).catch(() => '')
  for (let window = await find('--sync'); window; window = await find()) {
    // It may close just now, and then the key goes nowhere.
    await xdotool('windowactivate', '--sync', window.split('\n')[0]!, 'key', key).catch(() => {})
    await sleep(500)
  }
}
