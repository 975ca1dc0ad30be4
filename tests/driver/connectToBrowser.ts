import type { ChildProcess } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { connect, type Browser } from 'puppeteer-core'

/** File into which the browser writes the port for remote debugging. */
export const getPortFile = (profile: string) => join(profile, 'DevToolsActivePort')

/** Connects to a browser that was started by the program of `Home.createBrowser`, as soon as it runs. */
export async function connectToBrowser(profile: string, starter: ChildProcess): Promise<Browser> {
  while (starter.exitCode === null && starter.signalCode === null) {
    const [port] = (await readFile(getPortFile(profile), 'utf8').catch(() => '')).split('\n')
    try {
      if (port) return await connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null })
    } catch (error) {
      // The port may belong to the browser of a launcher that was killed earlier, and that is just closing.
      if (!(error as Error).message.includes('fetch failed')) throw error
    }
    await sleep(50)
  }
  throw new Error('The program ended before it showed a window.')
}
