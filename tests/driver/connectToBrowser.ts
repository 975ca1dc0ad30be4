import type { ChildProcess } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { connect, type Browser } from 'puppeteer-core'

/** Where a browser notes the port by which it can be steered. */
export const getPortFile = (profile: string) => join(profile, 'DevToolsActivePort')

/** Takes the wheel of a browser that `Home.createBrowser` has made, once it has started with its profile. */
export async function connectToBrowser(profile: string, starter: ChildProcess): Promise<Browser> {
  while (starter.exitCode === null && starter.signalCode === null) {
    const [port] = (await readFile(getPortFile(profile), 'utf8').catch(() => '')).split('\n')
    try {
      if (port) return await connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null })
    } catch (error) {
      // The browser of a launcher that was ended early may note its port only now, and be gone a moment later.
      if (!(error as Error).message.includes('fetch failed')) throw error
    }
    await sleep(50)
  }
  throw new Error('The program ended before it showed a window.')
}
