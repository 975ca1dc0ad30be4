import { readlink } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'

/** Where a browser on Linux hears from its further starts. */
const SOCKET = 'SingletonSocket'

/**
 * Tells a running browser what a further start with these arguments would tell it, without the quarter of a second that
 * such a start takes. Gives false where the browser cannot be told so: on other systems than Linux, or within a sandbox.
 */
export async function askBrowser(profile: string, args: string[]): Promise<boolean> {
  try {
    const socket = connect(await readlink(join(profile, SOCKET)))
    socket.end(['START', process.cwd(), 'browser', ...args].join('\0'))
    return (await text(socket)) === 'ACK'
  } catch {
    return false
  }
}
